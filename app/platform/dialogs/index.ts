export * from './animations';
export * from './menu-service';
export * from './modal-service';
export * from './popover-services';
