// Starts Savanto: installs what is missing, builds what has changed, opens the window.
import { spawn } from 'node:child_process';
import path from 'node:path';
import { root, setUp } from './setup.mjs';

setUp();

const { isStale, markBuilt } = await import('./stale.mjs');
if (isStale()) {
  console.log('Building Savanto ...');
  const began = new Date();
  const { buildPages, buildPrograms } = await import('./build.mjs');
  await Promise.all([buildPrograms(), buildPages()]);
  markBuilt(began);
}

const host = spawn(process.execPath, [path.join(root, 'dist/host/index.js'), ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
  env: { NODE_ENV: 'production', ...process.env },
});
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => host.kill(signal));
host.on('exit', code => process.exit(code ?? 1));
