// Everything that must hold before a change lands: types, lint, leftovers, tests of the parts, tests in a real window.
import { spawn } from 'node:child_process';
import { setUp } from './setup.mjs';

setUp({ tests: true });

/**
 * Runs each tool's script with the same Node that runs this one, whatever the path would find.
 */
const node = (...args) => [process.execPath, args];
/**
 * The steps run one at a time in this order, and the first failure ends the run, so a type error
 * is reported before any test starts.
 */
const steps = [
  ['types', node('scripts/types.mjs')],
  ['lint', node('node_modules/eslint/bin/eslint.js', '.', '--max-warnings', '0')],
  ['format', node('node_modules/prettier/bin/prettier.cjs', '--check', '--log-level', 'warn', '.')],
  ['leftovers', node('node_modules/knip/bin/knip.js', '--no-progress')],
  ['build', node('scripts/build.mjs')],
  ['unit and service tests', node('node_modules/vitest/vitest.mjs', 'run')],
  ['tests in a window', node('node_modules/vitest/vitest.mjs', 'run', '--config', 'tests/vitest.config.ts')],
];

for (const [name, [program, args]] of steps) {
  const began = Date.now();
  console.log(`\n== ${name}`);
  // A step killed by a signal yields null instead of a number, which the check against 0 also
  // counts as failed.
  const code = await new Promise(done => spawn(program, args, { stdio: 'inherit' }).on('exit', done));
  const took = Math.round((Date.now() - began) / 1000);
  if (code !== 0) {
    console.error(`== ${name}: failed after ${took} s`);
    process.exit(1);
  }
  console.log(`== ${name}: fine, ${took} s`);
}
