/*
 * Turns untyped page messages into payloads that the handlers can rely on. `isServed` decides
 * whether a channel has a reader, and the reader picks known fields through small helpers that
 * give undefined for a value of the wrong type. A reader gives null when a message lacks what it
 * can't do without, and MainApp then drops it. Handlers takes its channels from the same table, so
 * a new reader calls for a new handler.
 */
import type { MessageBoxType, PageToHost, PrintRequest, RelayMessage } from '../contracts/channels';

type Fields = Record<string, unknown>;

/**
 * What a page may say, read field by field: types are gone by the time that a message arrives. `null` stands for
 * a message that the host has nothing to do with.
 */
export const readers = {
  // Any object passes with all its fields unchecked, and anything else becomes an empty account.
  init: data => fields(data),
  'main-init-api': data => {
    const { apiToken, token } = fields(data);
    return { apiToken: text(apiToken), token: text(token) };
  },
  'main-user-logout': nothing,
  'app-language': data => {
    const { code } = fields(data);
    return code === 'en-US' || code === 'th-TH' ? { code } : null;
  },
  'main-confirm-before-close': data => {
    // Only a real `true` switches the question on; "yes" or 1 counts as false. Missing options
    // still give an object, with each of its fields undefined.
    const { isConfirmBeforeClose, options } = fields(data);
    const { type, buttons, title, message } = fields(options);
    return {
      isConfirmBeforeClose: isConfirmBeforeClose === true,
      options: { type: boxType(type), buttons: texts(buttons), title: text(title), message: text(message) },
    };
  },
  'main-close': nothing,
  'main-close-sub-windows': data => named(fields(data)['name'], name => ({ name })),
  'main-close-all-sub-windows': () => ({}),
  'main-hand-over': nothing,
  'main-backup': nothing,
  'main-download-backup': nothing,
  'main-ready-to-backup-extract': nothing,
  'renderer-db-closed': data => data,
  'app-dev-tools': nothing,
  'app-alert': data => {
    const { message, type, title } = fields(data);
    return named(message, message => ({ message, type: boxType(type), title: text(title) }));
  },
  'app-external-window': data => named(fields(data)['url'], webAddress),
  'app-port': data => (fields(data)['action'] === 'get' ? { action: 'get' } : null),
  'app-cash-drawer': data => {
    const { action, portName, byUSB, command } = fields(data);
    // The action must match exactly, while a wrong type in another field only loses that field.
    if (action !== 'open') return null;
    return { action, portName: text(portName), byUSB: byUSB === true, command: text(command) };
  },
  'app-get-printers': nothing,
  'app-print': data => {
    // Only `data` gets a default, an empty string. Other texts and sizes of the wrong type become
    // undefined, and `silent` needs a real `true`.
    const job = fields(data);
    if (job['action'] !== 'to-print') return null;
    return {
      action: 'to-print',
      data: text(job['data']) ?? '',
      printerName: text(job['printerName']),
      type: text(job['type']),
      orientation: text(job['orientation']),
      silent: job['silent'] === true,
      width: number(job['width']),
      height: number(job['height']),
      fileName: text(job['fileName']),
      copies: number(job['copies']),
    } satisfies PrintRequest;
  },
  'finished-splash-screen': nothing,
  'show-splash-screen': nothing,
  'hide-splash-screen': nothing,
  'app-menu': data => named(fields(data)['id'], id => ({ id })),
  'app-alive': nothing,
} satisfies { [Channel in keyof PageToHost]?: (data: unknown) => PageToHost[Channel] | null };

export type ServedChannel = keyof typeof readers;

export type Handlers = {
  [Channel in ServedChannel]: (payload: PageToHost[Channel], windowId: string) => void | Promise<void>;
};

/**
 * `in` would also accept inherited names such as "constructor"; hasOwn accepts the table's own
 * channels alone.
 */
export const isServed = (channel: string): channel is ServedChannel => Object.hasOwn(readers, channel);

/** "ipc-customer_display-request" gives "customer_display". */
export const relayWindow = (channel: string) => /^ipc-(.+)-request$/.exec(channel)?.[1];

/**
 * Only `subWindow` is checked, since it is what the host needs to find the receiver. The other
 * fields travel on as they came.
 */
export function readRelay(data: unknown): RelayMessage | undefined {
  const message = fields(data);
  return typeof message['subWindow'] === 'string' ? (message as RelayMessage) : undefined;
}

/**
 * Whatever a page sends along is discarded. The result is undefined and not null, because null
 * would stop the message before its handler.
 */
function nothing(): undefined {
  return undefined;
}

/**
 * Null, arrays and plain values become an empty object, so the readers can destructure the result
 * without throwing.
 */
function fields(data: unknown): Fields {
  return typeof data === 'object' && data !== null && !Array.isArray(data) ? (data as Fields) : {};
}

/**
 * For messages that mean nothing without their one text: a missing, empty or non-string value
 * gives null, and `make` may still refuse the rest.
 */
function named<Result>(value: unknown, make: (value: string) => Result | null): Result | null {
  return typeof value === 'string' && value ? make(value) : null;
}

/** Spelled out: the system's opener gets no quotation marks, blanks or other schemes to make something of. */
function webAddress(text: string): { url: string } | null {
  try {
    const { protocol, href } = new URL(text);
    return /^https?:$/.test(protocol) ? { url: href } : null;
  } catch {
    return null;
  }
}

const text = (value: unknown) => (typeof value === 'string' ? value : undefined);
/**
 * NaN and the infinities are numbers to `typeof`, so they are ruled out separately.
 */
const number = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined);

/**
 * Entries that are not strings are dropped: ['OK', 3] gives ['OK']. If none is left the result is
 * undefined, not an empty list.
 */
function texts(value: unknown): string[] | undefined {
  const found = Array.isArray(value) ? value.filter(text => typeof text === 'string') : [];
  return found.length > 0 ? found : undefined;
}

function boxType(value: unknown): MessageBoxType | undefined {
  const types: readonly MessageBoxType[] = ['none', 'info', 'error', 'question', 'warning'];
  return types.find(type => type === value);
}
