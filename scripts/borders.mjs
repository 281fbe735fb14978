// Which folder may import which. The three programs share `contracts` and nothing else; inside the pages
// the layers build on one another, and an area of the business uses another through its index.
import path from 'node:path';

const PROGRAMS = ['app', 'host', 'cloud'];
const LAYERS = ['core', 'platform', 'services', 'store', 'widgets'];

function place(file, root) {
  const parts = path.relative(root, file).split(path.sep);
  return { program: parts[0], folder: parts.length > 2 ? parts[1] : '', parts };
}

/** The reason why `from` may not import `to`, or nothing. */
export function borderFault(from, to, root) {
  const source = place(from, root);
  const target = place(to, root);
  if (source.parts[0] === '..' || target.parts[0] === '..') return undefined;
  if (source.program === 'contracts' && target.program !== 'contracts') return 'contracts stands on its own';
  if ([source, target].every(({ program }) => PROGRAMS.includes(program)) && source.program !== target.program)
    return `${source.program} may import contracts, never ${target.program}`;
  if (source.program !== 'app' || target.program !== 'app' || !source.folder || !target.folder) return undefined;
  if (source.folder === target.folder) return undefined;
  const upper = LAYERS.indexOf(target.folder);
  const lower = LAYERS.indexOf(source.folder);
  if (source.folder === 'shell') return undefined;
  if (target.folder === 'shell') return 'the shell is the top layer: nothing imports it';
  if (lower >= 0 && upper < 0) return `${source.folder} may not import the area ${target.folder}`;
  if (lower >= 0 && upper > lower) return `${source.folder} lies below ${target.folder}`;
  if (lower < 0 && upper < 0 && target.parts.length > 3) return `use ${target.folder} through its index`;
  return undefined;
}

export const borders = {
  rules: {
    imports: {
      meta: { type: 'problem', schema: [], messages: { fault: '{{ reason }}.' } },
      create(context) {
        const check = node => {
          const source = node.source?.value;
          if (typeof source !== 'string' || !source.startsWith('.')) return;
          const file = context.filename;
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
