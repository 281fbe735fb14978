import { environment } from '../environment';
import { t } from '../i18n';
import type { MainApp } from '../main-app';
import type { PageLink } from '../pages/page-link';
import type { Shell } from '../shell';
import { AutoUpdater } from './auto-updater';
import { Feed } from './feed';
import { Releases } from './releases';
import { CHECKOUT_VARIABLE, DROPPED_VARIABLE, tellStarter } from './starter-line';
import { Versions } from './versions';

interface UpdaterSurroundings {
  app: MainApp;
  link: PageLink;
  shell: Shell;
  version: string;
  /** A version whose own server doesn't start is of no more use than one without a page. */
  serverRuns: Promise<void>;
  log(message: string): void;
}

/** Joins the updater to the pages, and this host to its starter. */
export function setupAutoUpdater({ app, link, shell, version, serverRuns, log }: UpdaterSurroundings): AutoUpdater {
  const updater = new AutoUpdater({
    releases: releasesFor(version),
    send: event => link.send(app.mainWindow.id, 'app-updater', event),
    quitAndInstall: () => {
      // Who has quit meanwhile wants to go home: the new version waits for the next start.
      if (!app.shutdown.hasBegun) void tellStarter('restart').then(() => app.shutdown.beginSafeShutdown());
    },
    log,
  });

  const firstPage = new Promise<void>(reached => {
    // Pages that are opened by hand may take any time.
    if (!shell.hasWindows) reached();
    link.on('message', (_, channel) => {
      if (channel === 'main-first-page') reached();
      else if (channel === 'app-checking-for-update') void updater.checkForUpdates();
      else if (channel === 'app-update') void updater.downloadUpdate();
    });
  });
  void Promise.all([firstPage, serverRuns]).then(() => tellStarter('first-page'));
  void firstPage.then(() => {
    const dropped = process.env[DROPPED_VARIABLE];
    if (!dropped) return undefined;
    return shell.messageBox({
      type: 'warning',
      title: t(app.currentLang, 'update_dropped_title'),
      message: t(app.currentLang, 'update_dropped_message')
        .replace('{{dropped}}', dropped)
        .replace('{{version}}', version),
      buttons: [t(app.currentLang, 'update_dropped_button')],
    });
  });

  updater.startCheckForUpdates();
  return updater;
}

/** A host without a starter, as under `npm run dev`, takes no updates: nobody would start them. */
function releasesFor(version: string): Releases | undefined {
  const { appPath, updateFeed, updateKey } = environment;
  const checkout = process.env[CHECKOUT_VARIABLE];
  if (!updateFeed || !updateKey || !checkout) return undefined;
  return new Releases(new Feed(updateFeed, updateKey), new Versions(appPath, checkout), version);
}
