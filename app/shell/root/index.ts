export { LanguageStart } from './language-start';
export { Root } from './root';
