import { inject, type Signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { filter, map } from 'rxjs';

/** A parameter of the present address, at whatever depth it stands. */
export function routeParameter(name: string): Signal<string | undefined> {
  const router = inject(Router);
  const read = (): string | undefined => {
    let route = router.routerState.snapshot.root;
    while (route.firstChild && !(name in route.params)) route = route.firstChild;
    return route.params[name];
  };
  const arrivals = router.events.pipe(filter(event => event instanceof NavigationEnd));
  return toSignal(arrivals.pipe(map(read)), { initialValue: read() });
}

/** The record that is open beside a list. */
export const openRecordId = (): Signal<string | undefined> => routeParameter('_id');
