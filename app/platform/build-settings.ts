import { isDevMode } from '@angular/core';
import { DB_NAME, PAGE_HOST } from '../../contracts/deployment';

export interface CloudProject {
  apiKey: string;
  authDomain: string;
  databaseURL: string;
  projectId: string;
  storageBucket: string;
  messagingSenderId: string;
  appId: string;
  measurementId: string;
}

export interface BuildSettingsValues {
  readonly production: boolean;
  /** False stops the start-up after the account's database is open. */
  readonly sync: boolean;
  /** Pasted text counts as a scan. */
  readonly reactToPaste: boolean;
  readonly appSlug: string;
  readonly vendorId: string;
  readonly apiHost: string;
  readonly inventoryApiHost: string;
  readonly server: string;
  /** Holds the same value as the host's setting of this name: its backups look for the folder called after it. */
  readonly dbName: string;
  readonly cloudStorage: boolean;
  readonly cloudProject: CloudProject;
}

/** What a deployment lays over the defaults, written into the build as a constant of this name. */
declare const SAVANTO_SETTINGS: Partial<BuildSettingsValues> | undefined;

// Pages call their own origin only; the host knows the servers and attaches the account's tokens.
const ORIGIN = `http://${PAGE_HOST}`;

export const BuildSettings: BuildSettingsValues = Object.freeze({
  production: !isDevMode(),
  sync: true,
  reactToPaste: false,
  appSlug: 'savanto',
  vendorId: '0001',
  apiHost: ORIGIN,
  inventoryApiHost: ORIGIN,
  server: ORIGIN,
  dbName: DB_NAME,
  cloudStorage: true,
  cloudProject: {
    apiKey: '',
    authDomain: '',
    databaseURL: '',
    projectId: 'savanto',
    storageBucket: '',
    messagingSenderId: '',
    appId: '',
    measurementId: '',
  },
  ...(typeof SAVANTO_SETTINGS === 'undefined' ? {} : SAVANTO_SETTINGS),
});
