/*
 * Drives VoiceService with a fake speech system and a fake clock. Speech starts with no voices;
 * lists fills them in and fires voiceschanged, so each test chooses when the voices arrive. What
 * is spoken is recorded as voice name and text.
 */
import { Injector } from '@angular/core';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { LocalDatabase } from '../../core/database';
import { AppServices } from '../host';
import { VoiceService } from './voice-service';
import type { SystemVoice } from './voices';

/** A system that lists its voices when it is ready, as browsers do. */
class Speech extends EventTarget {
  readonly spoken: string[] = [];
  private voices: SystemVoice[] = [];

  getVoices = () => this.voices;
  /**
   * Speaking without a voice is recorded too, as "undefined: 2", so the row that expects silence
   * would fail on it.
   */
  speak = ({ voice, text }: SpeechSynthesisUtterance) => this.spoken.push(`${voice?.name}: ${text}`);

  lists(voices: Record<string, string>): void {
    this.voices = Object.entries(voices).map(([name, lang]) => ({ name, lang }));
    this.dispatchEvent(new Event('voiceschanged'));
  }
}

let speech: Speech;
let service: VoiceService;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('speechSynthesis', (speech = new Speech()));
  // An empty class drops constructor arguments, so the text shows up in the record only if it is
  // set as a property.
  vi.stubGlobal('SpeechSynthesisUtterance', class {});
  const unused = [LocalDatabase, AppServices].map(provide => ({ provide, useValue: {} }));
  service = Injector.create({ providers: [VoiceService, ...unused] }).get(VoiceService);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * The order matters: Premwadee is expected as the last Thai voice because it is listed after
 * Pattara.
 */
const windows = { Pattara: 'th-TH', Premwadee: 'th-TH', Zira: 'en-US' };
const linux = { 'Thai espeak-ng': 'th', 'Thai+whisper espeak-ng': 'th', 'Turkish espeak-ng': 'tr' };

it.each([
  ['the stored voice', { name: 'Pattara', lang: 'th-TH' }, windows, ['Pattara: 2']],
  ['the last Thai voice when none is stored', null, windows, ['Premwadee: 2']],
  ['the last Thai voice when the stored one is missing', { name: 'Kanya', lang: 'th-TH' }, windows, ['Premwadee: 2']],
  ['the plain Thai voice of Linux', null, linux, ['Thai espeak-ng: 2']],
  ['no foreign voice', null, { Zira: 'en-US' }, []],
])('speaks the last of a burst with %s, though the list came late', (_, stored, voices, spoken) => {
  expect(service.setupVoice(stored)).toBeNull();
  speech.lists(voices);
  service.play('1');
  // The second call comes 100 ms after the first, which must still be unspoken then; 300 ms later
  // only the 2 may have been heard.
  vi.advanceTimersByTime(100);
  service.play(2);
  vi.advanceTimersByTime(300);
  expect(speech.spoken).toEqual(spoken);
});

it('stops waiting for a system that never lists its voices, and still takes them later', async () => {
  const listed = vi.fn();
  void service.listVoices().then(listed);
  // The async variants let promise callbacks run between timers, without which listed could not be
  // called in time.
  await vi.advanceTimersByTimeAsync(1000);
  expect(listed).not.toHaveBeenCalled();
  await vi.runAllTimersAsync();
  expect(listed).toHaveBeenCalled();
  speech.lists(linux);
  // Of the two Thai voices the whisper variant is left out, while the Turkish one stays in the
  // list.
  expect(service.voices().map(({ name }) => name)).toEqual(['Thai espeak-ng', 'Turkish espeak-ng']);
});
