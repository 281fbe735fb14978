/*
 * Edits the scanner sounds and the voice of one branch. The form holds a voice as one text made of
 * name and language, which is matched against the voices that the system lists; what is stored is
 * the pair. Loading doesn't need that list, but saving waits for it.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { NonNullableFormBuilder } from '@angular/forms';
import { type SystemVoice, VoiceService, defaultThaiVoice } from '../../platform/sounds';
import { ChoiceField, SETTINGS_FORM, SettingsFormPage } from '../form';

/**
 * Serves as the label and as the key of a voice, so the choices, the loaded value and the search
 * must all use it.
 */
const nameOf = ({ name, lang }: SystemVoice) => `${name} — ${lang}`;

/** What the counter sounds and says after a scan. */
@Component({
  selector: 'sv-sound-setting-page',
  imports: [SETTINGS_FORM, ChoiceField],
  templateUrl: './sound-setting-page.html',
  styleUrl: '../form/settings-page.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SoundSettingPage extends SettingsFormPage {
  readonly texts = 'sound_setting';
  protected readonly view = 'soundSetting';
  readonly form = inject(NonNullableFormBuilder).group({
    scannerSoundSfx: false as boolean,
    scannerSound: false as boolean,
    /** Empty until somebody has chosen one. */
    voice: '',
  });

  private readonly speech = inject(VoiceService);
  /** The system may take seconds to list its voices; the rest of the page doesn't wait for them. */
  private readonly listing = this.speech.listVoices().then(() => this.areVoicesListed.set(true));
  /**
   * Declared below the promise that sets it, yet in time: the callback can't run before the
   * constructor has finished.
   */
  protected readonly areVoicesListed = signal(false);
  protected readonly thaiVoice = computed(() => defaultThaiVoice(this.speech.voices()));
  /**
   * Voices with the same name and language would give equal values, so the set keeps one of them.
   */
  protected readonly voices = computed(() => [...new Set(this.speech.voices().map(nameOf))].map(choiceOf));

  /**
   * Names the voice that would be used, also when none was chosen and the Thai default steps in.
   * It is undefined while neither is found.
   */
  protected get voiceName(): string | undefined {
    const voice = this.chosenVoice();
    return voice && nameOf(voice);
  }

  protected async load(): Promise<void> {
    const { scannerSoundSfx, scannerSound, voice } = await this.speech.getConfig('sound', this.branchId);
    this.form.reset({
      scannerSoundSfx: scannerSoundSfx === true,
      scannerSound: scannerSound === true,
      voice: voice ? nameOf(voice) : '',
    });
  }

  protected async save(): Promise<boolean> {
    const { scannerSoundSfx, scannerSound } = this.form.getRawValue();
    // Without the list a stored voice would be taken for one that this computer lacks.
    await this.listing;
    // When nobody has chosen, the Thai default is what gets stored. Null is stored if no voice
    // matches, or if the one found lacks a name or a language.
    const chosen = this.chosenVoice();
    const voice = chosen?.name && chosen.lang ? { name: chosen.name, lang: chosen.lang } : null;
    await this.speech.updateConfig('sound', this.branchId, { scannerSoundSfx, scannerSound, voice });
    this.speech.reset();
    return true;
  }

  /**
   * A chosen voice that this computer lacks gives undefined; it does not fall back to the Thai
   * default, which is for an empty choice.
   */
  private chosenVoice(): SystemVoice | undefined {
    const wanted = this.form.controls.voice.value;
    return wanted ? this.speech.voices().find(voice => nameOf(voice) === wanted) : this.thaiVoice();
  }
}

const choiceOf = (name: string) => ({ value: name, text: name });
