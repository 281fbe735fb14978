/*
 * Sets the lint rules by file pattern: a shared base for TypeScript and `.mjs` files, then
 * stricter blocks for typed code, for the import borders between folders, and for Angular code and
 * templates. A file gets the rules of every block that matches it, and where two set the same rule
 * the later one wins.
 */
import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';
import { borders } from './scripts/borders.mjs';

/**
 * An entry with nothing but `ignores` applies to the whole run. `projectService` supplies the type
 * information that the promise rules need. `processInlineTemplates` hands templates inside
 * components to the HTML block.
 */
export default tseslint.config(
  { ignores: ['dist/**', 'node_modules/**', 'assets/**', '**/*.js'] },
  { files: ['**/*.ts', '**/*.mjs'], extends: tseslint.configs.recommended },
  {
    files: ['**/*.ts'],
    languageOptions: { parserOptions: { projectService: true } },
    rules: {
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: false }],
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      '@typescript-eslint/switch-exhaustiveness-check': 'off',
    },
  },
  {
    files: ['app/**/*.ts', 'host/**/*.ts', 'cloud/**/*.ts', 'contracts/**/*.ts'],
    ignores: ['**/*.spec.ts', '**/*.bench.ts', 'app/testing/**'],
    plugins: { borders },
    rules: { 'borders/imports': 'error', 'borders/no-database-in-component': 'error' },
  },
  {
    files: ['app/**/*.ts'],
    extends: angular.configs.tsRecommended,
    processor: angular.processInlineTemplates,
    rules: {
      '@angular-eslint/prefer-on-push-component-change-detection': 'error',
      '@angular-eslint/use-lifecycle-interface': 'error',
      // Our outputs are called `onSubmit`, `onSelect`: `submit` and `select` are the browser's own events.
      '@angular-eslint/no-output-on-prefix': 'off',
    },
  },
  {
    files: ['app/**/*.html'],
    extends: [...angular.configs.templateRecommended, ...angular.configs.templateAccessibility],
  },
);
