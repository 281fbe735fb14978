// Measures what we hold ourselves to, and prints it as a table. Every file in bench/ is a topic: its default export
// gets `row(what, goal, measured, met)`. `npm run bench -- database` runs one topic.
import { readdirSync } from 'node:fs';
import { setUp } from './setup.mjs';

setUp({ tests: true });

const folder = new URL('../bench/', import.meta.url);
const wanted = process.argv.slice(2);
const topics = readdirSync(folder)
  .filter(file => file.endsWith('.mjs'))
  .map(file => file.slice(0, -4))
  .filter(topic => !wanted.length || wanted.includes(topic));

const rows = [];
for (const topic of topics) {
  console.log(`Measuring: ${topic} ...`);
  const { default: measure } = await import(new URL(`${topic}.mjs`, folder));
  try {
    await measure((what, goal, measured, met) =>
      rows.push([what, goal, `${measured}${met === false ? '  ← missed' : ''}`]),
    );
  } catch (error) {
    // The other topics' figures are worth having all the same.
    console.error(error);
    rows.push([topic, '', 'could not be measured']);
    process.exitCode = 1;
  }
}

const table = [['what', 'goal', 'measured'], ...rows];
const widths = table[0].map((_, column) => Math.max(...table.map(row => [...row[column]].length)));
const line = row =>
  `| ${row.map((cell, column) => cell + ' '.repeat(widths[column] - [...cell].length)).join(' | ')} |`;
console.log(
  ['', line(table[0]), `|${widths.map(width => '-'.repeat(width + 2)).join('|')}|`, ...rows.map(line)].join('\n'),
);
process.exit();
