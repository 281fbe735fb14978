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

/** For every feature module: the framework's own directives and pipes, texts, and the common controls. */
@NgModule({ imports: [CommonModule, TranslatePipe, ...CONTROLS], exports: [CommonModule, TranslatePipe, ...CONTROLS] })
export class SharedCommonModule {}

/** For modules with forms. */
@NgModule({ exports: [FormsModule, ReactiveFormsModule] })
export class SharedFormsModule {}

/** For modules with lists that load as the user scrolls. */
@NgModule({ imports: [SharedCommonModule, LoadingModule], exports: [SharedCommonModule, LoadingModule] })
export class SharedListModule {}
