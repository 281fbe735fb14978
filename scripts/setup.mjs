// Makes a fresh machine ready: npm packages always, the browser for running, more for the tests.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

/**
 * Major and minor: 20.18 is refused, 20.19 and 22.0 pass.
 */
const MIN_NODE = [20, 19];
const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];

/** Program that must be found, and the Debian package that brings it. */
const TEST_TOOLS = {
  Xvfb: 'xvfb',
  openbox: 'openbox',
  xdotool: 'xdotool',
  cupsd: 'cups',
  lp: 'cups-client',
  socat: 'socat',
  pdftoppm: 'poppler-utils',
  zbarimg: 'zbar-tools',
  setxkbmap: 'x11-xkb-utils',
};

/**
 * The order matters: an unfit Node.js ends the process before npm is run with it.
 */
export function setUp({ tests = false } = {}) {
  checkNode();
  installPackages();
  installSystem(tests);
}

function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < MIN_NODE[0] || (major === MIN_NODE[0] && minor < MIN_NODE[1]))
    stop(`Savanto needs Node.js ${MIN_NODE.join('.')} or newer; this is ${process.versions.node}.`);
}

function installPackages() {
  // The hash of the lock file stands for the set of packages; any change to that file leads to a
  // new installation.
  const lock = createHash('sha256')
    .update(readFileSync(path.join(root, 'package-lock.json')))
    .digest('hex');
  const stamp = path.join(root, 'node_modules', '.installed-lock');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  console.log('Installing the packages (once, a minute or two) ...');
  const args = ['ci', '--no-audit', '--no-fund', '--loglevel', 'error'];
  if (run(process.platform === 'win32' ? 'npm.cmd' : 'npm', args) !== 0) stop('npm could not install the packages.');
  // Written only after npm has succeeded, so an installation that broke off is done again next
  // time.
  writeFileSync(stamp, lock);
}

function installSystem(tests) {
  if (process.platform !== 'linux') return;
  // A browser named in SAVANTO_BROWSER or any known one on the path will do; chromium is asked for
  // only when there is neither.
  const missing = process.env.SAVANTO_BROWSER || BROWSERS.some(found) ? [] : ['chromium'];
  if (tests) {
    for (const [tool, name] of Object.entries(TEST_TOOLS)) if (!found(tool)) missing.push(name);
    // This is a printing backend and not a command on the path, so its file is looked for
    // directly.
    if (!existsSync('/usr/lib/cups/backend/cups-pdf')) missing.push('printer-driver-cups-pdf');
  }
  if (!missing.length) return;
  // Only root can install, and only where apt-get exists; anyone else is told the package names
  // and the process ends.
  if (process.getuid?.() !== 0 || !found('apt-get')) stop(`Please install first: ${missing.join(' ')}`);
  console.log(`Installing ${missing.join(', ')} ...`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  run('apt-get', ['update', '-qq'], env);
  if (run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], env) !== 0)
    stop(`These could not be installed: ${missing.join(' ')}`);
}

function found(program) {
  // The two system folders are added because an ordinary user's path may lack them, though
  // programs such as cupsd live there.
  const folders = [...(process.env.PATH ?? '').split(path.delimiter), '/usr/sbin', '/sbin'];
  return folders.some(folder => existsSync(path.join(folder, program)));
}

function run(program, args, env = process.env) {
  // On Windows npm is a .cmd file, which Node can start only through a shell.
  const shell = process.platform === 'win32';
  // The status is null if the program could not start or was killed, so callers compare with 0 and
  // take null as a failure.
  return spawnSync(program, args, { cwd: root, env, shell, stdio: ['ignore', 'ignore', 'inherit'] }).status;
}

function stop(reason) {
  console.error(reason);
  process.exit(1);
}
