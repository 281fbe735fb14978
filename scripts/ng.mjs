// Angular's command line, ended when it has answered: now and then it leaves a bundler running, and would never end.
import { createRequire } from 'node:module';

const { default: run } = createRequire(import.meta.url)('@angular/cli');
process.env.NG_CLI_ANALYTICS = 'false';
process.exit(await run({ cliArgs: process.argv.slice(2) }));
