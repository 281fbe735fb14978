// Builds the three programs into dist/: the host and the cloud server with esbuild, the pages with Angular.
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

/**
 * Each name is the output path below dist/ without its extension: 'host/backup/worker' becomes
 * dist/host/backup/worker.js.
 */
const ENTRIES = {
  publish: 'host/update/publish.ts',
  'host/start': 'host/start.ts',
  'host/index': 'host/index.ts',
  'host/backup/worker': 'host/backup/worker.ts',
  'host/database/worker': 'host/database/worker.ts',
  'cloud/index': 'cloud/index.ts',
};

export async function buildPrograms() {
  // An entry whose source file does not exist is left out, so its absence does not fail the build.
  const entryPoints = Object.fromEntries(
    Object.entries(ENTRIES)
      .map(([name, file]) => [name, path.join(root, file)])
      .filter(([, file]) => existsSync(file)),
  );
  // Packages stay as plain imports, so the built programs still need node_modules when they run.
  await build({
    entryPoints,
    outdir: path.join(root, 'dist'),
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    packages: 'external',
    sourcemap: true,
    loader: { '.png': 'dataurl', '.html': 'text', '.css': 'text' },
    logLevel: 'warning',
  });
}

export function buildPages(configuration = 'production') {
  return new Promise((done, failed) => {
    const cli = path.join(root, 'scripts/ng.mjs');
    const run = spawn(process.execPath, [cli, 'build', '--configuration', configuration], {
      cwd: root,
      stdio: ['ignore', 'inherit', 'inherit'],
    });
    // Only code 0 counts as built; a run ended by a signal reports null and is rejected too.
    run.on('exit', code => (code === 0 ? done() : failed(new Error('The pages could not be built.'))));
  });
}

// True when Node was started with this very file; a script that imports it gets the functions and
// builds nothing yet.
if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const only = process.argv[2];
  // "pages" or "programs" limits the build to that half; without an argument both run side by
  // side.
  await Promise.all([only === 'pages' ? undefined : buildPrograms(), only === 'programs' ? undefined : buildPages()]);
}
