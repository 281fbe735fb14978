import { NgModule } from '@angular/core';
import { CharIndexes } from './char-indexes';

export { CharIndexes };

@NgModule({ imports: [CharIndexes], exports: [CharIndexes] })
export class CharIndexesModule {}
