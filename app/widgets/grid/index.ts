import { NgModule } from '@angular/core';
import { AutoCompleteComponent } from './auto-complete-component';
import { SimpleTooltipComponent } from './simple-tooltip-component';

export * from './auto-complete-component';
export * from './grid-setup';
export * from './simple-tooltip-component';

@NgModule({ imports: [AutoCompleteComponent], exports: [AutoCompleteComponent] })
export class AutoCompleteModule {}

@NgModule({ imports: [SimpleTooltipComponent], exports: [SimpleTooltipComponent] })
export class SimpleTooltipModule {}
