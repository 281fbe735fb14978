// What `npm start` runs: the starter, which chooses between the checkout and the installed releases.
import { AppLogger } from './app-logger';
import { environment } from './environment';
import { Starter } from './update/starter';
import { Versions } from './update/versions';

const { appPath, programFolder } = environment;
const logger = new AppLogger(appPath);

const starter = new Starter({
  versions: new Versions(appPath, programFolder),
  args: process.argv.slice(2),
  log: message => {
    logger.log(message);
    console.warn(message);
  },
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => starter.stop(signal));
process.exit(await starter.run());
