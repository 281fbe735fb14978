import tseslint from 'typescript-eslint';
import { borders } from './scripts/borders.mjs';

export default tseslint.config(
  { ignores: ['dist/**', 'node_modules/**', 'assets/**', '**/*.js'] },
  ...tseslint.configs.recommended,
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
    rules: { 'borders/imports': 'error' },
  },
);
