export { Root } from './root';
export { RootModule } from './root.module';
