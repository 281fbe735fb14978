// Runs Savanto and rebuilds on change: pages reload by themselves when the window is refreshed, the host restarts.
import { spawn } from 'node:child_process';
import { watch } from 'node:fs';
import path from 'node:path';
import { root, setUp } from './setup.mjs';

setUp();
const { buildPages, buildPrograms } = await import('./build.mjs');
await Promise.all([buildPrograms(), buildPages('development')]);

const cli = path.join(root, 'node_modules/@angular/cli/bin/ng.js');
const pages = spawn(process.execPath, [cli, 'build', '--configuration', 'development', '--watch'], {
  cwd: root,
  stdio: 'inherit',
});

let host;
let restarting = false;
function startHost() {
  host = spawn(process.execPath, [path.join(root, 'dist/host/index.js'), ...process.argv.slice(2)], {
    cwd: root,
    stdio: 'inherit',
  });
  host.on('exit', code => {
    if (restarting) {
      restarting = false;
      startHost();
      return;
    }
    pages.kill();
    process.exit(code ?? 1);
  });
}
startHost();

let timer;
for (const folder of ['host', 'cloud', 'contracts'])
  watch(path.join(root, folder), { recursive: true }, () => {
    clearTimeout(timer);
    timer = setTimeout(rebuild, 300);
  });

async function rebuild() {
  try {
    await buildPrograms();
    restarting = true;
    host.kill('SIGTERM');
  } catch {
    // esbuild has already printed what is wrong; the running host stays.
  }
}
