// Checks the types of all programs: once with everything together (tests included), once each as they are built.
import { spawn } from 'node:child_process';
import { createRequire } from 'node:module';

const require = createRequire(import.meta.url);
const checks = [
  ['everything, with tests', [require.resolve('typescript/bin/tsc'), '-p', 'tsconfig.json']],
  ['host and cloud', [require.resolve('typescript/bin/tsc'), '-p', 'tsconfig.node.json']],
];

const codes = await Promise.all(
  checks.map(
    ([name, args]) =>
      new Promise(done => {
        const run = spawn(process.execPath, args, { stdio: 'inherit' });
        run.on('exit', code => {
          console.log(`${code === 0 ? 'ok' : 'failed'}: types of ${name}`);
          done(code ?? 1);
        });
      }),
  ),
);
process.exit(codes.some(code => code !== 0) ? 1 : 0);
