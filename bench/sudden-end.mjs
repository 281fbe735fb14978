// The host killed at random in the middle of sales, as often as we promise to survive it.
import { spawnSync } from 'node:child_process';
import path from 'node:path';
import { root } from './lib/tools.mjs';

const KILLS = 200;

export default function measure(row) {
  const args = ['node_modules/vitest/vitest.mjs', 'run', 'host/database/sudden-end.spec.ts', '-t', 'sudden ends'];
  const env = { ...process.env, SAVANTO_KILLS: String(KILLS) };
  const { status, stdout } = spawnSync(process.execPath, [path.join(root, args[0]), ...args.slice(1)], {
    cwd: root,
    env,
  });
  if (status !== 0) console.log(String(stdout));
  const measured = status === 0 ? 'none' : 'see above';
  row(`host killed ${KILLS} times during sales`, 'no confirmed sale lost or half there', measured, status === 0);
}
