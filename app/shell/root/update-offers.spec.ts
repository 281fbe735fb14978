/*
 * Checks that an updater error raises a question only while an accepted download is awaited. An
 * event emitter stands in for the host, and the calls of `ask` are counted.
 */
import { Injector } from '@angular/core';
import { ToastController } from '@ionic/angular';
import { EventEmitter } from 'node:events';
import { afterEach, expect, it, vi } from 'vitest';
import { Logger } from '../../core/logger';
import { AlertServices } from '../../platform/alerts';
import { AppServices, DesktopBridge } from '../../platform/host';
import { PreloaderService } from '../../platform/preloader';
import { I18nService } from '../../platform/texts';
import { UpdateOffers } from './update-offers';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('tells of a download that fails, and lets no failed check interrupt the sales', async () => {
  vi.useFakeTimers();
  vi.spyOn(Logger, 'error').mockImplementation(() => {});
  const hostChannel = Object.assign(new EventEmitter(), { send: () => undefined });
  // False is the answer "skip", so no new download begins after the question.
  const ask = vi.fn(async () => false);
  const offers = Injector.create({
    providers: [
      { provide: UpdateOffers },
      { provide: PreloaderService },
      { provide: AppServices, useValue: {} },
      { provide: DesktopBridge, useValue: { hostChannel } },
      { provide: AlertServices, useValue: { ask, present: async () => true } },
      { provide: ToastController, useValue: {} },
      { provide: I18nService, useValue: { text: (key: string) => key } },
    ],
  }).get(UpdateOffers);
  // Returns the running total of questions, not those of this event alone.
  const alertsAfter = async (action: string, message: string) => {
    hostChannel.emit('app-updater', {}, { action, message });
    await vi.runAllTimersAsync();
    return ask.mock.calls.length;
  };
  offers.initialAppUpdater();

  // The offer itself goes through `present`, so it doesn't add to the count.
  await alertsAfter('update-available', '1.1.0');
  expect(await alertsAfter('error', 'no network')).toBe(0);
  // `true` stands for the user's consent; from here an error matters.
  await offers.appUpdateAvailablePresent('1.1.0', true);
  // The count goes from 0 to 1, and the consent is used up: the next error leaves it at 1.
  expect(await alertsAfter('error', 'the line was cut')).toBe(1);
  // Skipped, and half an hour later.
  expect(await alertsAfter('error', 'no network')).toBe(1);
});
