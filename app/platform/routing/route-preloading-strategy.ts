/*
 * Collects the routes whose data asks for preloading as the router offers them, and loads one when
 * preloadRoute is called with its path. preloadChildrenRoute doesn't use that list: it calls
 * loadChildren on the children of the given route directly.
 */
import { Injectable } from '@angular/core';
import type { ActivatedRoute, PreloadingStrategy, Route } from '@angular/router';
import { type Observable, firstValueFrom, of } from 'rxjs';
import { Logger } from '../../core/logger';

interface PreloadableRoute {
  routePath: string;
  route: Route;
  load: () => Observable<unknown>;
}

/** Loads nothing by itself: pages ask for the routes that are likely to come next. */
@Injectable({ providedIn: 'root' })
export class RoutePreloadingStrategy implements PreloadingStrategy {
  readonly routesToPreload: PreloadableRoute[] = [];

  preload(route: Route, load: () => Observable<unknown>): Observable<unknown> {
    const routePath = route.path ?? '';
    // The router offers its routes again after later navigations, so a path that is already listed
    // is skipped.
    if (route.data?.['preload'] && !this.routesToPreload.some(entry => entry.routePath === routePath))
      this.routesToPreload.push({ routePath, route, load });
    return of(null);
  }

  async preloadRoute(path: string): Promise<void> {
    const entry = this.routesToPreload.find(({ routePath }) => routePath === path);
    if (!entry) return;
    try {
      // Without the default, a load that completes without a value would reject and be logged as a
      // failure.
      await firstValueFrom(entry.load(), { defaultValue: undefined });
    } catch (error) {
      Logger.warn('route not loaded ahead', path, error);
    }
  }

  /** Fetches the modules of a page's child routes while the page is open. */
  preloadChildrenRoute(activated: ActivatedRoute): Promise<void> {
    for (const { path, loadChildren } of activated.routeConfig?.children ?? [])
      Promise.resolve(loadChildren?.()).catch(error => Logger.warn('route not loaded ahead', path, error));
    // Resolves at once, without waiting for the loads started above.
    return Promise.resolve();
  }
}
