export { Sidebar } from './sidebar';
export { SidebarModule } from './sidebar.module';
