// The sale as the counter makes it: through the pages' own services, with the server, the network and sudden ends.
import { build } from 'esbuild';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { buildPrograms } from '../scripts/build.mjs';
import { makeShop } from './lib/shop.mjs';
import { load, ms, root, temporaryFolder } from './lib/tools.mjs';

const SALES = 1000;
const REPEATED_SALES = 100;

export default async function measure(row) {
  // Lies below the program's own node_modules, because Node.js looks for the packages left out of
  // the bundle in the folders above the importing file. The process id keeps two benches that run
  // at once apart.
  const folder = path.join(root, 'node_modules/.cache', `savanto-sale-${process.pid}`);
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
  mkdirSync(folder, { recursive: true });
  const outfile = path.join(folder, 'sale.mjs');
  // The pages' controls can't be loaded by Node.js as they are; what has native parts can't be put into a file.
  const external = ['better-sqlite3', 'ws', 'fastify', 'nodemailer', 'jose', 'fake-indexeddb', '@angular/compiler'];
  // An ES module has no require of its own, but CommonJS packages in the bundle may call it for
  // the modules of Node.js. This line at the top of the bundle gives them one.
  const banner = { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" };
  const options = {
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    logLevel: 'error',
    keepNames: true,
  };
  await build({ ...options, entryPoints: [path.join(root, 'app/testing/sale-bench.ts')], outfile, external, banner });
  const seller = path.join(folder, 'seller.mjs');
  // This is source text for the seller and isn't run here: there, each argument of the command
  // line is read as JSON and handed on in its order.
  const asked = 'process.argv.slice(2).map(text => JSON.parse(text))';
  // A small program of its own, so that the sales can run in a process that may be killed without
  // ending the bench. It imports the bundle by a relative path and so has to stay in the same
  // folder.
  writeFileSync(seller, `import { sellUntilKilled } from './sale.mjs'; await sellUntilKilled(...${asked});`);
  const { measureSales, sellThroughKills, sellThroughServerKills, sellWithRepeats } = await import(
    pathToFileURL(outfile).href
  );

  const { items, prices, lots } = makeShop({ receipts: 0 });
  const { online, cut } = await measureSales([...items, ...prices, ...lots], items, 300);
  row('a paid sale on disk, with a network', '95 % within 50 ms', ms(online), online <= 50);
  row('a paid sale on disk, the network just lost', '95 % within 50 ms', ms(cut), cut <= 50);

  // Keeps the faults whose count isn't 0 and names them in the row: counts of 0 and 2 show the
  // second alone, and the row fails. With none left it says "no difference" and passes.
  const withoutFaults = (what, goal, { sold, faults }) => {
    const found = Object.entries(faults).filter(([, count]) => count !== 0);
    const measured = found.map(([fault, count]) => `${fault}: ${count}`).join(', ') || 'no difference';
    row(`${what} during ${sold.toLocaleString('en')} sales`, goal, measured, !found.length);
  };
  const whole = 'no sale lost, doubled or half there';
  const ofHost = await sellThroughKills(SALES, seller, temporaryFolder());
  withoutFaults(`host killed ${ofHost.kills} times at random`, whole, ofHost);

  await buildPrograms();
  const server = await (await load('tests/support/server.ts')).Server.open();
  const credentials = { email: 'bench@shop.test', password: 'opensesame' };
  await server.register(credentials.email, credentials.password);
  // The server is closed whether the sales succeed or throw; an error still goes on to the caller
  // after that.
  const ofServer = await sellThroughServerKills(SALES, { server, credentials }).finally(() => server.close());
  withoutFaults(`server killed ${ofServer.kills} times at random`, whole, ofServer);

  const repeats = 'every message delivered ten times, with answers cut,';
  withoutFaults(repeats, 'identical stock and totals', await sellWithRepeats(REPEATED_SALES));
}
