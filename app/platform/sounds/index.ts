export * from './sound-service';
export * from './voice-service';
export * from './voices';
