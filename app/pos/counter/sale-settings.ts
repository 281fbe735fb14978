import { Injectable, inject, signal } from '@angular/core';
import { LocalDatabase } from '../../core/database';
import { roundingOf, type Rounding, type ThaiBahtCalculation } from '../../core/documents';
import { Logger } from '../../core/logger';
import { AuthServices } from '../../platform/auth';
import { VoiceService, type SoundSettings } from '../../platform/sounds';
import { readRecord } from '../../services/shared';

/** How the shop wants to be sold for. They are the main branch's settings, whichever branch sells. */
export interface ShopRules {
  thaiBahtCalculation: Rounding;
  /** The shop charges VAT: only then the bill has a row for it. */
  defaultHasVAT: boolean;
  /** VAT is charged at this till. */
  hasVAT: boolean;
  includeVAT: boolean;
  displayCostPerUnitInStaff: boolean;
  displayCostPerUnit: boolean;
  displayPricePerUnit: boolean;
  disallowNegativeStockInventory: boolean;
  skipReportCustomer: boolean;
}

type VATSwitch = { hasVAT?: boolean };

const VAT_SWITCH = 'local:pos_vat';

export function shopRules(profile: Record<string, unknown>, device?: VATSwitch): ShopRules {
  const defaultHasVAT = profile['hasVAT'] === true;
  return {
    thaiBahtCalculation: roundingOf(profile['thaiBahtCalculation'] as ThaiBahtCalculation),
    defaultHasVAT,
    // A till can leave VAT out, but never charge it in a shop that doesn't.
    hasVAT: defaultHasVAT && device?.hasVAT !== false,
    includeVAT: profile['includeVAT'] !== false,
    displayCostPerUnitInStaff: profile['displayCostItemInStaff'] === true,
    displayCostPerUnit: profile['displayCostPerUnit'] !== false,
    displayPricePerUnit: profile['displayPricePerUnit'] !== false,
    disallowNegativeStockInventory: profile['disallowNegativeStockInventory'] === true,
    skipReportCustomer: profile['skipReportCustomer'] === true,
  };
}

/** The settings that the sale screen goes by, read each time it is entered. */
@Injectable()
export class SaleSettings {
  readonly rules = signal(shopRules({}));
  sound: SoundSettings = {};

  private readonly db = inject(LocalDatabase);
  private readonly auth = inject(AuthServices);
  private readonly voice = inject(VoiceService);
  private written: Promise<unknown> = Promise.resolve();

  async load(branchId: string): Promise<void> {
    const [profile, device, sound] = await Promise.all([
      this.auth.getProfile(),
      readRecord<VATSwitch>(this.db, VAT_SWITCH),
      this.voice.getConfig('sound', branchId).catch(unread),
    ]);
    this.rules.set(shopRules(profile, device));
    this.sound = sound ?? {};
    // Asking for voices starts the system's speech server: only where something will be spoken.
    if (this.sound.scannerSound) this.voice.setupVoice(this.sound.voice);
  }

  /** Switches VAT for this till, now and after a restart. */
  switchVAT(hasVAT: boolean): void {
    this.rules.update(rules => ({ ...rules, hasVAT: rules.defaultHasVAT && hasVAT }));
    this.written = this.written
      .then(async () => {
        const stored = await readRecord<VATSwitch>(this.db, VAT_SWITCH);
        await this.db.update(VAT_SWITCH, stored?._rev, { _id: VAT_SWITCH, hasVAT });
      })
      .catch((error: unknown) => Logger.warn('VAT switch not stored', error));
  }
}

function unread(error: unknown): undefined {
  Logger.warn('setting of the sale screen not read', error);
  return undefined;
}
