import { NgModule } from '@angular/core';
import { MultipleCategorySelector } from './multiple-category-selector';
import { MultipleItemTypeSelector } from './multiple-item-type-selector';

export * from './checkbox-grid';
export * from './multiple-category-selector';
export * from './multiple-item-type-selector';

@NgModule({ imports: [MultipleCategorySelector], exports: [MultipleCategorySelector] })
export class MultipleCategorySelectorModule {}

@NgModule({ imports: [MultipleItemTypeSelector], exports: [MultipleItemTypeSelector] })
export class MultipleItemTypeSelectorModule {}
