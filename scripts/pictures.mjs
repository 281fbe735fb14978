// Makes the README's pictures anew, in real windows of the demo shop.
import { load } from '../bench/lib/tools.mjs';
import { buildProgram } from '../bench/lib/window.mjs';
import { setUp } from './setup.mjs';

setUp({ tests: true });
await buildProgram();
const { takePictures } = await load('tests/whole/pictures.ts');
await takePictures(`${import.meta.dirname}/../docs`);
process.exit(0);
