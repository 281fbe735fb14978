import '@angular/compiler';
import { ROUTES, type Route, type Routes } from '@angular/router';
import { routes } from '../../app/shell/routes';

/** What an area's module was given by `RouterModule.forChild`. */
interface RoutingModule {
  ɵinj: { imports: { providers?: { provide?: unknown; useValue?: Routes }[] }[] };
}

/** The address of every page, read from the router's own tables: a new page can't be forgotten. */
export async function addresses(among: Routes = routes, above = ''): Promise<string[]> {
  const found: string[] = [];
  for (const route of among.filter(({ redirectTo }) => redirectTo === undefined)) {
    const address = route.path ? `${above}/${route.path}` : above;
    const children = await childrenOf(route);
    found.push(...(children.length ? await addresses(children, address) : [address]));
  }
  return found;
}

async function childrenOf({ children = [], loadChildren }: Route): Promise<Routes> {
  const loaded = (await loadChildren?.()) as Routes | RoutingModule | undefined;
  if (!loaded || Array.isArray(loaded)) return loaded ?? children;
  const providers = loaded.ɵinj.imports.flat().flatMap(({ providers = [] }) => providers.flat());
  return providers.flatMap(({ provide, useValue = [] }) => (provide === ROUTES ? useValue : []));
}
