const KEY = 'device_id';

/** This installation's own id. It stays through sign-outs: the settings of its printers hang on it. */
export function deviceId(): string {
  let id = localStorage.getItem(KEY);
  if (!id) localStorage.setItem(KEY, (id = crypto.randomUUID()));
  return id;
}
