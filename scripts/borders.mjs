// Which folder may import which. The three programs share `contracts` and nothing else; inside the pages
// the layers build on one another, and an area of the business uses another through its index, never in a circle.
import { readFileSync, readdirSync } from 'node:fs';
import path from 'node:path';

const PROGRAMS = ['app', 'host', 'cloud'];
/**
 * From the bottom up: a layer may import those before it in this list, so the order is itself the
 * rule.
 */
const LAYERS = ['core', 'platform', 'services', 'store', 'widgets'];

/**
 * Splits a path below the root into program and folder. Both app/store and app/store/cart.ts give
 * the folder store, while app/main.ts lies directly in its program and gets an empty one.
 */
function place(file, root) {
  const parts = path.relative(root, file).split(path.sep);
  return {
    program: parts[0],
    folder: parts.length > 2 || (parts.length === 2 && !path.extname(file)) ? parts[1] : '',
    parts,
  };
}

/** The reason why `from` may not import `to`, or nothing. */
export function borderFault(from, to, root) {
  const source = place(from, root);
  const target = place(to, root);
  // Paths outside the root fall under no rule.
  if (source.parts[0] === '..' || target.parts[0] === '..') return undefined;
  if (source.program === 'contracts' && target.program !== 'contracts') return 'contracts stands on its own';
  if ([source, target].every(({ program }) => PROGRAMS.includes(program)) && source.program !== target.program)
    return `${source.program} may import contracts, never ${target.program}`;
  if (source.program !== 'app' || target.program !== 'app' || !source.folder || !target.folder) return undefined;
  if (source.folder === target.folder) return undefined;
  // Here -1 stands for a folder that is no layer. Store (3) may import core (0), but core
  // importing store is refused, since 3 > 0.
  const upper = LAYERS.indexOf(target.folder);
  const lower = LAYERS.indexOf(source.folder);
  if (source.folder === 'shell') return undefined;
  if (target.folder === 'shell') return 'the shell is the top layer: nothing imports it';
  if (lower >= 0 && upper < 0) return `${source.folder} may not import the area ${target.folder}`;
  if (lower >= 0 && upper > lower) return `${source.folder} lies below ${target.folder}`;
  // Between areas, app/sales/index has three parts and passes; app/sales/parts/row has four and is
  // refused.
  if (lower < 0 && upper < 0 && target.parts.length > 3) return `use ${target.folder} through its index`;
  // The import at hand leads from source to target, so a way from target back to source closes the
  // circle. If sales imports stock and stock leads to sales, the message reads sales → stock →
  // sales.
  const wayBack = lower < 0 && upper < 0 && wayBetween(target.folder, source.folder, root);
  return wayBack
    ? `areas in a circle: ${[source.folder, ...wayBack].join(' → ')}; move what they share down`
    : undefined;
}

/**
 * Kept for the life of the process, so an area's files are read once however many imports are
 * checked.
 */
const usedByArea = new Map();

/** The other areas that the code of an area imports. */
function areasUsedBy(area, root) {
  if (usedByArea.has(area)) return usedByArea.get(area);
  const folder = path.join(root, 'app', area);
  // Specs are left out, so what only a test imports can't close a circle.
  const files = readdirSync(folder, { recursive: true }).filter(file => /(?<!\.spec)\.ts$/.test(file));
  const used = files.flatMap(file =>
    [...readFileSync(path.join(folder, file), 'utf8').matchAll(/(?:from |import\()'(\.\.[^']*)'/g)]
      .map(([, source]) => place(path.resolve(folder, path.dirname(file), source), root))
      .flatMap(({ program, folder }) =>
        program === 'app' && folder !== area && !LAYERS.includes(folder) ? folder : [],
      ),
  );
  return usedByArea.set(area, new Set(used)).get(area);
}

/**
 * Searches depth first and returns the areas from start to goal, both included, or undefined. The
 * set of passed areas is shared by all branches, which ends the search even where areas already
 * form a circle.
 */
function wayBetween(from, to, root, passed = new Set()) {
  if (from === to) return [to];
  if (passed.has(from)) return undefined;
  passed.add(from);
  for (const next of areasUsedBy(from, root)) {
    const way = wayBetween(next, to, root, passed);
    if (way) return [from, ...way];
  }
  return undefined;
}

export const borders = {
  rules: {
    'no-database-in-component': {
      meta: {
        type: 'problem',
        schema: [],
        messages: { fault: 'Components ask the store or a service, not a database.' },
      },
      create(context) {
        // Imports are gathered first and reported only if the file turns out to have a component
        // or directive. Splice empties the list, so a second decorator doesn't report them again.
        const databases = [];
        return {
          'ImportSpecifier[imported.name=/^(Local|Cloud)Database$/]': node => databases.push(node),
          'Decorator[expression.callee.name=/^(Component|Directive)$/]': () =>
            databases.splice(0).forEach(node => context.report({ node, messageId: 'fault' })),
        };
      },
    },
    imports: {
      meta: { type: 'problem', schema: [], messages: { fault: '{{ reason }}.' } },
      create(context) {
        const check = node => {
          const source = node.source?.value;
          // Skips exports without a source, computed imports and packages, whose names don't start
          // with a dot.
          if (typeof source !== 'string' || !source.startsWith('.')) return;
          const file = context.filename;
          // The working directory serves as the root, so the linter has to run from the folder
          // that holds the programs.
          const reason = borderFault(file, path.resolve(path.dirname(file), source), context.cwd);
          if (reason) context.report({ node, messageId: 'fault', data: { reason } });
        };
        return {
          ImportDeclaration: check,
          ExportNamedDeclaration: check,
          ExportAllDeclaration: check,
          ImportExpression: check,
        };
      },
    },
  },
};
