/*
 * Connects a caller directly to a host service, passing arguments, answers, errors and events
 * through JSON so that neither side shares objects with the other.
 */
import type { BridgeError, ServiceCaller } from '../../contracts/bridge';
import { type HostedService, RawJson } from '../../host/service';

/** A service of the host, called in the same process, with everything on the way turned into text as on the real one. */
export function callerOf(service: HostedService, window = 'main_app'): ServiceCaller {
  const listeners = new Map<string, Set<(data: never) => void>>();
  const caller = {
    window,
    emit: (name: string, data?: unknown) =>
      listeners.get(name)?.forEach(listener => listener(travelled(data) as never)),
  };
  return {
    async call<Result>(method: string, ...args: unknown[]): Promise<Result> {
      try {
        // An undefined argument inside the list arrives as null, as JSON has it.
        const answer = await service.handle(method, travelled(args) as unknown[], caller);
        return (answer instanceof RawJson ? JSON.parse(answer.text) : travelled(answer)) as Result;
      } catch (error) {
        // An Error's message is not enumerable and would vanish in JSON, so the error is rebuilt
        // from these fields.
        const { message, name, code, status, data } = error as BridgeError;
        throw Object.assign(new Error(message), travelled({ name, code, status, data }));
      }
    },
    on(event, listener) {
      const known = listeners.get(event) ?? new Set();
      listeners.set(event, known.add(listener));
      return () => known.delete(listener);
    },
  };
}

function travelled(value: unknown): unknown {
  // JSON.stringify gives undefined for undefined, which JSON.parse would reject.
  return value === undefined ? undefined : JSON.parse(JSON.stringify(value));
}
