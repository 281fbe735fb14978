import { homedir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { ROUTES } from '../contracts/cloud-api';
import { DB_NAME, type SiteAddresses } from '../contracts/deployment';

const server = process.env['SAVANTO_SERVER'] || undefined;

/** The settings of this run. Whatever a deployment or a test changes comes from the process's environment. */
export const environment = {
  production: process.env['NODE_ENV'] === 'production',
  dbName: DB_NAME,
  /** Address of the product's server; without one the program runs its own. */
  server,
  updateFeed: process.env['SAVANTO_UPDATE_FEED'] || (server && server.replace(/\/+$/, '') + ROUTES.updates),
  /** The publisher's public key; without one no update is offered. */
  updateKey: process.env['SAVANTO_UPDATE_KEY'] || undefined,
  /** Holds `package.json` and `dist/`: the checkout, or an installed release. */
  programFolder: fileURLToPath(new URL('../..', import.meta.url)),
  sites: {
    statistics: siteAddress('SAVANTO_STATISTICS_SITE'),
    loyalty: siteAddress('SAVANTO_LOYALTY_SITE') ?? siteAddress('SAVANTO_STATISTICS_SITE'),
    errorReports: siteAddress('SAVANTO_ERROR_REPORTS'),
  } satisfies SiteAddresses,
  appPath: `${process.env['SAVANTO_DATA'] || path.join(perUserFolder(), 'Savanto')}/`,
};

function siteAddress(variable: string): string | undefined {
  const address = process.env[variable];
  if (!address) return undefined;
  if (address.startsWith('https://') && URL.canParse(address)) return address;
  console.warn(`${variable} is left aside: it is no address that begins with https://.`);
  return undefined;
}

function perUserFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === 'win32') return APPDATA || path.join(homedir(), 'AppData', 'Roaming');
  if (process.platform === 'darwin') return path.join(homedir(), 'Library', 'Application Support');
  return XDG_CONFIG_HOME || path.join(homedir(), '.config');
}
