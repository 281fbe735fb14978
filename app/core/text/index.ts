export * from './thai-baht-text';
export * from './thai-glyph-fix';
