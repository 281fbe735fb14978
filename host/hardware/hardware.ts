import type { SerialPortEntry } from '../../contracts/channels';

export class Hardware {
  /** The computer's serial ports; a port is known by its `path`. */
  static async getPorts(): Promise<SerialPortEntry[]> {
    const { SerialPort } = await import('serialport');
    return SerialPort.list();
  }
}
