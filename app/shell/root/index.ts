export { LanguageStart } from './language-start';
export { Root } from './root';
export { RootModule } from './root-module';
