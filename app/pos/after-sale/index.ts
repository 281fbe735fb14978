export * from './item-remark-viewer-modal';
export * from './thankyou-modal';
