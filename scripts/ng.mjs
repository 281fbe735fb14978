// Angular's command line, ended when it has answered: now and then it leaves its bundler running, and would never end.
import { createRequire } from 'node:module';

const require = createRequire(import.meta.url);
process.env.NG_CLI_ANALYTICS = 'false';
const code = await require('@angular/cli').default({ cliArgs: process.argv.slice(2) });
await createRequire(require.resolve('@angular/build'))('esbuild').stop();
process.exit(code);
