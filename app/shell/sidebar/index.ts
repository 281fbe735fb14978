export { entryOfAddress } from './entries';
export { SidebarModule } from './sidebar-module';
