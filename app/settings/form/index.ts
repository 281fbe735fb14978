/*
 * Gathers the parts of a settings form behind one import; OptionRow leaves only inside
 * SETTINGS_FORM, while the frame and the section can also be imported singly.
 */
import { SharedCommonModule } from '../../widgets/shared';
import { OptionRow } from './option-row';
import { SettingsFrame } from './settings-frame';
import { SettingsSection } from './settings-section';

export * from '../../widgets/choice-field';
export * from './input-mask';
export * from './settings-bar';
export * from './settings-form-page';
export { SettingsFrame, SettingsSection };

/** What the template of a settings form draws with. */
export const SETTINGS_FORM = [SharedCommonModule, SettingsFrame, SettingsSection, OptionRow] as const;
