/*
 * Bundles the sidebar with its profile badge; only the sidebar is exported, so importing modules
 * cannot place the badge themselves.
 */
import { NgModule } from '@angular/core';
import { SharedCommonModule } from '../../widgets/shared';
import { SignInModule } from '../sign-in';
import { ProfileBadge } from './profile-badge';
import { Sidebar } from './sidebar';

@NgModule({
  imports: [SharedCommonModule, SignInModule],
  declarations: [Sidebar, ProfileBadge],
  exports: [Sidebar],
})
export class SidebarModule {}
