import { realpathSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import type { CloudServerReady } from '../contracts/cloud-api';
import { createCloudServer, type CloudServerOptions } from './server';
import { copyFolder } from './store/folder-copy';
import { answerSearches, isSearchThread } from './store/search-threads';

export * from './server';

const USAGE = `Savanto cloud server

  --data FOLDER       where accounts, records and files are kept (required)
  --port PORT         any free one unless given
  --host ADDRESS      127.0.0.1 unless given; put a proxy with encryption in front of it for other computers
  --public ADDRESS    how the outside world names this server
  --utc-offset MIN    the shops' time zone in minutes, 420 unless given
  --copy-to FOLDER    starts no server, but copies the data into a new folder, also while a server runs on it

Password resets need SAVANTO_MAIL_SERVER (smtps://user:password@host) and SAVANTO_MAIL_FROM.`;

type Options = CloudServerOptions & { copyTo?: string };

function readOptions(): Options {
  const text = { type: 'string' } as const;
  const { values } = parseArgs({
    options: { data: text, port: text, host: text, public: text, 'utc-offset': text, 'copy-to': text },
  });
  if (!values.data) throw new Error('The option --data is missing.');
  const number = (name: 'port' | 'utc-offset') => {
    const value = values[name];
    if (value !== undefined && !/^-?\d+$/.test(value)) throw new Error(`The option --${name} takes a number.`);
    return value === undefined ? undefined : Number(value);
  };
  const { SAVANTO_MAIL_SERVER: server, SAVANTO_MAIL_FROM: from } = process.env;
  return {
    dataFolder: values.data,
    copyTo: values['copy-to'],
    port: number('port'),
    host: values.host,
    publicAddress: values.public,
    utcOffsetMinutes: number('utc-offset'),
    mail: server && from ? { server, from } : undefined,
  };
}

async function copy(from: string, to: string): Promise<void> {
  try {
    for (const file of await copyFolder(from, to)) console.warn(`The folder lacks ${file}, and so does the copy.`);
    console.log(`Copied to ${to}`);
  } catch (error) {
    console.error(`Nothing was copied: ${(error as Error).message}`);
    process.exitCode = 1;
  }
}

async function run(): Promise<void> {
  let options: Options;
  try {
    options = readOptions();
  } catch (error) {
    console.error(`${(error as Error).message}\n\n${USAGE}`);
    process.exit(2);
  }
  if (options.copyTo !== undefined) return copy(options.dataFolder, options.copyTo);
  const server = await createCloudServer({ ...options, program }).catch((error: Error) => {
    console.error(`The cloud server could not start: ${error.message}`);
    process.exit(1);
  });
  const stop = () => void server.close().finally(() => process.exit(0));
  process.on('SIGTERM', stop);
  // A server started by a program tells it the port and ends with it, also when that program was killed. Ctrl+C in the
  // terminal reaches both: the program still needs its server then, to bring its last records home.
  process.on('SIGINT', () => process.send || stop());
  process.on('disconnect', stop);
  process.send?.({ port: server.port } satisfies CloudServerReady);
  console.log(`Savanto cloud server: ${server.address}`);
}

const program = fileURLToPath(import.meta.url);
if (isSearchThread) answerSearches();
else if (process.argv[1] && realpathSync(process.argv[1]) === program) await run();
