import { Injectable, inject, signal } from '@angular/core';
import { Subject, debounceTime } from 'rxjs';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { AppServices } from '../host';
import { type SystemVoice, defaultThaiVoice, usableVoices } from './voices';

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
/** A system without speech may never say that its list is empty. */
const LISTING_PATIENCE = 10_000;

/** Speaks short texts in Thai, and keeps the shop's sound settings: a copy for each device wins over the branch's. */
@Injectable({ providedIn: 'root' })
export class VoiceService {
  private readonly db = inject(LocalDatabase);
  private readonly app = inject(AppServices);
  private readonly known = signal<SpeechSynthesisVoice[]>([]);
  /** The system's voices as last listed; see `listVoices`. */
  readonly voices = this.known.asReadonly();
  private listed: Promise<void> | undefined;
  private wanted: SystemVoice | undefined;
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

  /** Rejects unless this device will read the new values. */
  async updateConfig(type: string, branchId: string | undefined, value: SoundSettings): Promise<SoundSettings> {
    const branch = branchId || MAIN_BRANCH;
    const key = `${branch}:${type}`;
    const stored = await this.read(`sound:${key}`);
    const merged: SoundSettings = { ...stored, ...value, _id: `sound:${key}`, ...revision(stored) };
    await this.db.add('sound', { ...merged }, '');
    if (!(await this.updateDeviceConfig(type, branch, value))) throw new Error('The device settings were not saved.');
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

  /**
   * Done when `voices` can be trusted; they follow the system from then on. The browser lists them late, and on Linux
   * starts the speech server for it, so only whoever wants speech should ask.
   */
  listVoices(): Promise<void> {
    return (this.listed ??= new Promise(done => {
      if (typeof speechSynthesis === 'undefined') return done();
      const take = () => this.known.set(usableVoices(speechSynthesis.getVoices()));
      speechSynthesis.addEventListener('voiceschanged', () => {
        take();
        // The wanted voice may have come only now.
        this.voice = this.instance = undefined;
        done();
      });
      take();
      if (this.known().length) done();
      else setTimeout(done, LISTING_PATIENCE);
    }));
  }

  /** Chooses the voice with that name and language, or the system's last Thai one. The wish outlasts a late list. */
  setupVoice(voice?: SystemVoice | null): SpeechSynthesisVoice | null {
    this.wanted = voice?.name && voice.lang ? voice : undefined;
    const found = this.find(this.wanted);
    if (!found) return null;
    this.instance = undefined;
    return (this.voice = found);
  }

  /** Of texts in quick succession only the last is spoken. */
  play(text: unknown): void {
    if (typeof speechSynthesis === 'undefined') return Logger.warn('no speech synthesis');
    if (!this.chosenVoice()) return Logger.warn('not found any voices in th-TH lang');
    if (typeof text !== 'string' && typeof text !== 'number')
      return Logger.warn('neither a text nor a number to speak');
    this.subject ??= this.createSubject();
    this.subject.next(String(text));
  }

  reset(): void {
    this.wanted = this.voice = this.instance = undefined;
  }

  setupInstance(voice: SpeechSynthesisVoice): SpeechSynthesisUtterance {
    return Object.assign(new SpeechSynthesisUtterance(), { voice, lang: THAI, rate: 1.2, volume: 0.8 });
  }

  private chosenVoice(): SpeechSynthesisVoice | undefined {
    return (this.voice ??= this.find(this.wanted) ?? this.find());
  }

  private find(wanted?: SystemVoice): SpeechSynthesisVoice | undefined {
    void this.listVoices();
    if (!wanted) return defaultThaiVoice(this.known());
    return this.known().findLast(({ name, lang }) => name === wanted.name && lang === wanted.lang);
  }

  private createSubject(): Subject<string> {
    const subject = new Subject<string>();
    subject.pipe(debounceTime(BURST)).subscribe(text => {
      const voice = this.chosenVoice();
      if (!voice) return;
      this.instance ??= this.setupInstance(voice);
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
