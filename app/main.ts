import { bootstrapApplication } from '@angular/platform-browser';
import { FirstPageComponent } from './shell/first-page/first-page.component';

bootstrapApplication(FirstPageComponent).catch(error => console.error(error));
