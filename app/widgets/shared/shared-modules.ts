import { CommonModule } from '@angular/common';
import { NgModule } from '@angular/core';
import { FormsModule, ReactiveFormsModule } from '@angular/forms';
import {
  IonAvatar,
  IonBadge,
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonNote,
  IonRouterOutlet,
  IonSpinner,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import {
  CustomerTypeTextPipe,
  DateTextPipe,
  FadeInDirective,
  LeavePageGuardModule,
  OverflowScrollbarDirective,
  SafePipe,
} from '../../core/ui';
import { LoadingModule } from '../loading';

// What nearly every template draws with. A page imports rarer controls (segments, ranges ...) itself.
const CONTROLS = [
  IonAvatar,
  IonBadge,
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonNote,
  IonRouterOutlet,
  IonSpinner,
  IonTitle,
  IonToolbar,
];

const OWN = [CustomerTypeTextPipe, DateTextPipe, FadeInDirective, OverflowScrollbarDirective, SafePipe, TranslatePipe];

/** For every feature module: the framework's directives and pipes and our own, texts, and the common controls. */
@NgModule({ imports: [CommonModule, ...OWN, ...CONTROLS], exports: [CommonModule, ...OWN, ...CONTROLS] })
export class SharedCommonModule {}

/** For modules with forms, and with pages that ask before unsaved changes are left. */
@NgModule({ exports: [FormsModule, ReactiveFormsModule, LeavePageGuardModule] })
export class SharedFormsModule {}

/** For modules with lists that load as the user scrolls. */
@NgModule({ imports: [SharedCommonModule, LoadingModule], exports: [SharedCommonModule, LoadingModule] })
export class SharedListModule {}
