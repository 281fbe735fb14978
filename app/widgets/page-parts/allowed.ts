import { inject } from '@angular/core';
import { Router, type CanActivateFn } from '@angular/router';
import { Rights, type Deed } from '../../store';

/** Keeps a page from those who may not do what it is for, however they came by its address. */
export const allowed =
  (deed: Deed, otherwise: string): CanActivateFn =>
  () =>
    inject(Rights).may(deed) || inject(Router).parseUrl(otherwise);
