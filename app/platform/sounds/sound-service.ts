import { Injectable } from '@angular/core';
import { Logger } from '../../core/logger';

/** Short effects, held in memory so that each starts at once; they may overlap. */
@Injectable({ providedIn: 'root' })
export class SoundService {
  private readonly audios: Record<string, string> = {};

  /** Rejects when the file can't be fetched. */
  async preload(name: string, url: string): Promise<Record<string, string>> {
    if (this.audios[name]) return this.audios;
    try {
      const answer = await fetch(url);
      if (!answer.ok) throw new Error(`${url}: ${answer.status}`);
      this.audios[name] = URL.createObjectURL(await answer.blob());
      return this.audios;
    } catch (error) {
      Logger.warn('sound not loaded', error);
      throw error;
    }
  }

  play(name: string): Promise<void> {
    const address = this.audios[name];
    if (address) new Audio(address).play().catch((error: unknown) => Logger.warn('sound not played', name, error));
    return Promise.resolve();
  }

  getAudios(): Record<string, string> {
    return this.audios;
  }
}
