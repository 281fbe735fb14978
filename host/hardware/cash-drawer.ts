import type { SerialPort } from 'serialport';
import { withinTime } from '../within-time';

/** ESC p: a pulse on the connector's pin 2, 25 on and 250 off, in steps of 2 ms. */
const DEFAULT_CODES = [27, 112, 0, 25, 250];

const WRITING_PATIENCE = 5_000;

/** Reads "27,112,0,25,250" as typed in the settings; pieces that are no codes are dropped. */
export function readCodes(command: string | undefined): number[] {
  const pieces = (command ?? '').split(',').filter(piece => piece !== '');
  return pieces.map(Number).filter(code => code >= 0);
}

/** The drawer hangs on a serial port, which is open only while a pulse is sent. */
export class CashDrawer {
  private port: SerialPort | undefined;

  /** Other programs may use the port in between, so nothing opens here yet. */
  async init(portName: string): Promise<void> {
    if (!portName) return;
    const { SerialPort } = await import('serialport');
    this.port = new SerialPort({
      path: portName,
      baudRate: 9600,
      dataBits: 8,
      parity: 'none',
      stopBits: 1,
      autoOpen: false,
    });
    // An adapter that is pulled out reports it here as well; unheard it would end the program.
    this.port.on('error', error => console.warn('cashDrawerPort error : ', error.message));
  }

  /** Rejects with the reason that the page is told, if any. */
  async openCashDrawer(codes: readonly number[], byUSB: boolean): Promise<object> {
    if (!this.port) throw undefined;
    if (!byUSB) throw {};
    await this.openPort();
    try {
      const bytes = Buffer.from((codes.length ? codes : DEFAULT_CODES).map(code => Math.trunc(code) % 256));
      await withinTime(this.write(bytes), WRITING_PATIENCE, 'The port does not take the pulse.');
    } catch (error) {
      console.error('cashDrawerPort write error : ', error);
      throw error;
    } finally {
      await this.closePort();
    }
    return {};
  }

  private openPort(): Promise<void> {
    const { port } = this;
    return new Promise((done, failed) => {
      port?.open(error => {
        if (!error) return done();
        console.warn('cashDrawerPort open error : ', error.message);
        failed(undefined);
      });
    });
  }

  /** Done when the bytes have left the computer: a port that closes earlier swallows them. */
  private write(bytes: Buffer): Promise<void> {
    const { port } = this;
    return new Promise((done, failed) => {
      port?.write(bytes, error => {
        if (error) failed(error);
        else port.drain(error => (error ? failed(error) : done()));
      });
    });
  }

  private closePort(): Promise<void> {
    const { port } = this;
    return new Promise(done => (port?.isOpen ? port.close(() => done()) : done()));
  }
}
