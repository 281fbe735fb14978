import { Injectable, inject } from '@angular/core';
import { Subject, debounceTime } from 'rxjs';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { AppServices } from '../host';

export interface SystemVoice {
  name: string;
  lang: string;
}

export interface SoundSettings {
  _id?: string;
  _rev?: string;
  uuid?: string;
  scannerSoundSfx?: boolean;
  scannerSound?: boolean;
  voice?: SystemVoice | null;
}

const MAIN_BRANCH = 'contacts:profile';
const THAI = 'th-TH';
const BURST = 300;

/** Speaks short texts in Thai, and keeps the shop's sound settings: a copy for each device wins over the branch's. */
@Injectable({ providedIn: 'root' })
export class VoiceService {
  private readonly db = inject(LocalDatabase);
  private readonly app = inject(AppServices);
  private voice: SpeechSynthesisVoice | undefined;
  private instance: SpeechSynthesisUtterance | undefined;
  private subject: Subject<string> | undefined;

  async getConfig(type: string, branchId?: string): Promise<SoundSettings> {
    const branch = branchId || MAIN_BRANCH;
    const own = await this.getDeviceConfig(type, branch);
    if (own?._id) return own;
    const shared = await this.read(`sound:${branch}:${type}`);
    if (!shared) return {};
    await this.updateDeviceConfig(type, branch, shared);
    return shared;
  }

  /** Rejects when the branch's settings could not be stored: nothing was saved then. */
  async updateConfig(type: string, branchId: string | undefined, value: SoundSettings): Promise<SoundSettings> {
    const branch = branchId || MAIN_BRANCH;
    const key = `${branch}:${type}`;
    const stored = await this.read(`sound:${key}`);
    const merged: SoundSettings = { ...stored, ...value, _id: `sound:${key}`, ...revision(stored) };
    await this.db.add('sound', { ...merged }, '');
    await this.updateDeviceConfig(type, branch, value);
    return merged;
  }

  getDeviceConfig(type: string, branchId: string): Promise<SoundSettings | undefined> {
    return this.read(`sound:${this.deviceId}:${branchId}:${type}`);
  }

  async updateDeviceConfig(type: string, branchId: string, value: SoundSettings) {
    const _id = `sound:${this.deviceId}:${branchId}:${type}`;
    try {
      const stored = await this.read(_id);
      const { _rev, ...fields } = value;
      return await this.db.add('sound', { ...stored, ...fields, _id, ...revision(stored), uuid: this.deviceId });
    } catch (error) {
      Logger.warn('sound settings of the device not stored', error);
      return undefined;
    }
  }

  /** Chooses the voice with that name and language, or the system's last Thai one. */
  setupVoice(voice?: SystemVoice | null): SpeechSynthesisVoice | null {
    const voices = typeof speechSynthesis === 'undefined' ? undefined : speechSynthesis.getVoices?.();
    if (!voices) {
      Logger.warn('no speech synthesis');
      return null;
    }
    const wanted = voice?.name && voice.lang ? voice : undefined;
    const found = [...voices]
      .reverse()
      .find(({ name, lang }) => (wanted ? name === wanted.name && lang === wanted.lang : lang === THAI));
    if (!found) return null;
    this.instance = undefined;
    return (this.voice = found);
  }

  /** Of texts in quick succession only the last is spoken. */
  play(text: unknown): void {
    if (typeof speechSynthesis === 'undefined') return Logger.warn('no speech synthesis');
    if (!this.voice && !this.setupVoice()) return Logger.warn('not found any voices in th-TH lang');
    if (typeof text !== 'string' && typeof text !== 'number')
      return Logger.warn('neither a text nor a number to speak');
    this.subject ??= this.createSubject();
    this.subject.next(String(text));
  }

  reset(): void {
    this.voice = this.instance = undefined;
  }

  setupInstance(voice: SpeechSynthesisVoice): SpeechSynthesisUtterance {
    return Object.assign(new SpeechSynthesisUtterance(), { voice, lang: THAI, rate: 1.2, volume: 0.8 });
  }

  private createSubject(): Subject<string> {
    const subject = new Subject<string>();
    subject.pipe(debounceTime(BURST)).subscribe(text => {
      if (!this.voice) return;
      this.instance ??= this.setupInstance(this.voice);
      this.instance.text = text;
      speechSynthesis.speak(this.instance);
    });
    return subject;
  }

  private get deviceId(): string {
    return this.app.deviceId?.uuid ?? '';
  }

  private async read(id: string): Promise<SoundSettings | undefined> {
    try {
      return await this.db.one<SoundSettings>(id);
    } catch {
      // A missing document is the ordinary case: nobody has changed these settings yet.
      return undefined;
    }
  }
}

const revision = (stored: SoundSettings | undefined) => (stored?._rev ? { _rev: stored._rev } : {});
