/*
 * Starts the host on its data folder, which one process at a time may hold. The start that gets
 * the lock builds the database, cloud and page server first, then the shell, printing and backups,
 * and hands them to MainApp, whose `exit` takes them down again. A start that finds the lock held
 * reads the port and key that the running program has announced, asks it to come forward and ends.
 */
import { randomBytes } from 'node:crypto';
import path from 'node:path';
import { PAGE_HOST } from '../contracts/deployment';
import { AppLogger } from './app-logger';
import { AppStore } from './app-store';
import { Backups } from './backup';
import { createCloudService } from './cloud';
import { createDatabaseService } from './database';
import { environment } from './environment';
import { announcedInstance, InstanceLock } from './instance-lock';
import { MainApp } from './main-app';
import { PageServer } from './pages/page-server';
import { PrintJobs } from './printing/print-jobs';
import { systemPrinters } from './printing/printers';
import { BrowserShell, findBrowser, PrintPress, WindowlessShell } from './shell';
import { packageOf, setupAutoUpdater, tellStarter } from './update';
import { servePicture, SPLASH_DECORATION } from './windows/splash-screen';

const SHOW_PATH = '/host/show';

/** What must be closed may take this long, then the process ends all the same. */
const CLOSING_PATIENCE = 5_000;

const { appPath, production, dbName, programFolder, server: cloudServer } = environment;
const { version } = packageOf(programFolder);
const logger = new AppLogger(appPath);

// Without a listener Node ends the process at the first unhandled rejection. Here it is logged and
// the program goes on.
process.on('unhandledRejection', error => console.error('Something has failed unheard', error));

const lock = InstanceLock.request(appPath);
if (lock) {
  logger.log('startup: got single instance lock, starting app');
  await setupMainApp(lock);
} else {
  logger.log('startup: requestSingleInstanceLock failed, an existing instance is still holding it');
  await tellStarter('already-running');
  await showRunningInstance();
}

async function setupMainApp(lock: InstanceLock): Promise<void> {
  const browser = findBrowser();
  // Linux counts as having a display only when one of these variables is set and not empty; other
  // platforms are taken to have one. Without a display, a browser or with --no-window, the
  // WindowlessShell is used further down.
  const hasDisplay = process.platform !== 'linux' || !!(process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY']);
  const hasWindow = hasDisplay && !!browser && !process.argv.includes('--no-window');
  if (!browser) console.warn('No Chromium, Chrome or Edge was found: pages open by hand, and nothing can be printed.');

  const log = (message: string, error?: unknown) => {
    logger.log(message, ...(error ? [String(error)] : []));
    console.warn(message, error ?? '');
  };
  const database = createDatabaseService({ appPath, dbName, log });
  const cloud = createCloudService({ appPath, database, server: cloudServer, log });
  const server = new PageServer({
    root: path.join(programFolder, 'dist', 'app'),
    version,
    services: [database, cloud],
    sites: environment.sites,
    decoration: hasWindow ? SPLASH_DECORATION : undefined,
  });
  servePicture(server);
  // The address of the last run, when it is free: a browser of the user's own keeps the pages' storage by it.
  await server.listen(announcedInstance(appPath)?.port);

  const press = new PrintPress(browser ?? '', path.join(appPath, 'browser-print'));
  const printers = systemPrinters();
  const profile = path.join(appPath, 'browser');
  const debugPort = process.env['SAVANTO_DEBUG_PORT'];
  const shell = hasWindow
    ? new BrowserShell({ program: browser, profile, port: server.port, pass: server.pass, debugPort }, server)
    : new WindowlessShell(address => server.visitorAddress(address));
  const jobs = new PrintJobs(press, printers);
  // `warn` names `app`, which is declared below. That works because the function runs later;
  // calling it before `app` is assigned would throw. Once the shutdown has begun, no box is
  // opened.
  const backups = new Backups({
    appPath,
    database,
    cloud,
    reply: (channel, reply) => server.link.send('main_app', channel, ...([reply] as never)),
    warn: box => void (app.shutdown.hasBegun || shell.messageBox(box)),
    log,
  });
  const app: MainApp = new MainApp({
    shell,
    server,
    store: new AppStore('', 'main', appPath),
    logger,
    appPath,
    production,
    print: request => jobs.print(request),
    warmPrinting: () => press.warm(),
    backups: (step, account) => backups.serve(step, account),
    printers,
    exit: async () => {
      // The timer starts before anything is closed, so a step that hangs delays the end by 5
      // seconds at most.
      setTimeout(() => process.exit(0), CLOSING_PATIENCE);
      updater.close();
      // The last customer's receipt may still be on its way to the printer.
      const printed = jobs.finished().then(() => press.close());
      // The shell, the printing and the stores close side by side, and a failure in one does not
      // stop the others. Within the last chain the database waits for the cloud service, which was
      // built on it.
      await Promise.allSettled([shell.close(), printed, cloud.close().then(() => database.close())]);
      await server.close();
      // The lock goes last: released earlier, it would let a new start open the folder while this
      // process is still closing its database.
      lock.release();
      process.exit(0);
    },
  });
  const updater = setupAutoUpdater({ app, link: server.link, shell, version, serverRuns: cloud.ownServerRuns, log });

  const key = randomBytes(16).toString('hex');
  // Answers a second start. The key is new at each start and is read from the note in the data
  // folder: a match brings the window forward and gives 204, anything else gives 403.
  server.open(SHOW_PATH, (request, response) => {
    const isKnown = request.headers.authorization === key;
    if (isKnown) app.comeForward();
    response.writeHead(isKnown ? 204 : 403).end();
  });
  // This comes after the port is bound and the route is open, so whoever reads the note finds
  // something that answers.
  lock.announce({ port: server.port, key });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
    process.on(signal, () => app.shutdown.beginSafeShutdown());
  app.init();
}

async function showRunningInstance(): Promise<void> {
  const running = announcedInstance(appPath);
  if (!running) return;
  const { request } = await import('node:http');
  const headers = { host: PAGE_HOST, authorization: running.key };
  await new Promise(done => {
    const call = request({ host: '127.0.0.1', port: running.port, path: SHOW_PATH, headers, timeout: 3_000 });
    call.on('response', done).on('error', done).on('timeout', done).end();
  });
  process.exit(0);
}
