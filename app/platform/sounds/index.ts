export * from './sound-service';
export * from './voice-service';
