export * from './pdf-fonts';
export * from './stand-ins';
export * from './thai-baht-text';
export * from './thai-glyph-fix';
export * from './names';
