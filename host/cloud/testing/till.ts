import { createDatabaseService } from '../../database';
import { createCloudService } from '..';

// A till without windows. It tells whoever started it what happens, and does what it is told.
const [appPath = '', server, serverProgram] = process.argv.slice(2);
const say = (event: string, data?: unknown) => process.send!({ event, data });
const database = createDatabaseService({ appPath, dbName: 'savanto' });
const cloud = createCloudService({
  appPath,
  database,
  server: server || undefined,
  serverProgram,
  keyFolder: `${appPath}/key`,
  log: message => say(`log ${message}`),
});
const page = { window: 'main_app', emit: say };

const actions: Record<string, (...args: never[]) => Promise<unknown>> = {
  call: (method: string, ...args: unknown[]) => cloud.handle(method, args, page),
  open: (account: string) => database.handle('open', [account, { sync: true }], page),
  /** Confirms each record as the counter would: when it is on disk. */
  write: async (account: string, count: number) => {
    for (let number = 1; number <= count; number++) {
      const doc = { _id: `receipts:${number}`, total: number };
      const counted = { collection: 'watch_list', key: 'today', kind: 'merge', fields: { size: { $increment: 1 } } };
      await database.handle('write', [account, [doc], { sync: true, cloud: [counted] }], page);
      say('written', number);
    }
  },
  end: async () => {
    await cloud.close();
    await database.close();
    // The answer goes out first.
    setImmediate(() => process.disconnect());
  },
};

process.on('message', ({ action, args }: { action: string; args: never[] }) => {
  actions[action]!(...args).then(
    answer => say(`${action} done`, answer),
    (error: unknown) => say(`${action} failed`, String(error)),
  );
});
process.on('disconnect', () => process.exit());
say('started');
