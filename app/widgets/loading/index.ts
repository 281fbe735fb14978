/*
 * Wraps the standalone component in a module for importers that work with NgModules.
 */
import { NgModule } from '@angular/core';
import { Loading } from './loading';

export { Loading };

@NgModule({ imports: [Loading], exports: [Loading] })
export class LoadingModule {}
