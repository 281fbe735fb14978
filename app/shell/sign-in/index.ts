export { AuthUIService } from './auth-ui-service';
