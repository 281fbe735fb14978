export { AuthUIService } from './auth-ui-service';
export { SignInModule } from './sign-in-module';
