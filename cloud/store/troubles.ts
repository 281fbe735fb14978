import { Refusal } from '../refusal';
import { SERVER_UNWELL } from '../../contracts/cloud-api';

const OF_DATABASE = /^SQLITE_(FULL|BUSY|LOCKED|IOERR|NOMEM|CANTOPEN|READONLY|PROTOCOL|CORRUPT|NOTADB)/;
const OF_SYSTEM = /^E(NOSPC|DQUOT|IO|BUSY|AGAIN|MFILE|NFILE|NOMEM|ROFS)$/;

/** A full, busy or failing disk is no fault of the request that met it: the same request is welcome later. */
export function machineTrouble(error: unknown): Refusal | undefined {
  const code = String((error as { code?: unknown } | null)?.code);
  if (!OF_DATABASE.test(code) && !OF_SYSTEM.test(code)) return undefined;
  return new Refusal(503, SERVER_UNWELL, 'The server cannot do this just now. Please try again later.');
}
