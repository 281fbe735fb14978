export interface SettingNav {
  /** The path from the application's root. */
  link: string;
  name: string;
  description: string;
}

export interface SettingNavGroup {
  title: string;
  children: SettingNav[];
}

const entry = (path: string, texts = path): SettingNav => ({
  link: `setting/${path}`,
  name: `setting_navigators.${texts}.title`,
  description: `setting_navigators.${texts}.subtitle`,
});

/** The same for everybody: each page decides by itself who may change it. */
export function createNavs(): SettingNavGroup[] {
  return [
    {
      title: 'setting_navigators.title',
      children: [
        entry('profile', 'main_profile'),
        entry('receipt'),
        entry('calculation'),
        entry('pos'),
        entry('permission'),
        entry('notification'),
      ],
    },
    {
      title: 'setting_navigators.device_title',
      children: [entry('language'), entry('print', 'device'), entry('sound')],
    },
    { title: '', children: [entry('privacy_policy'), entry('terms_conditions')] },
  ];
}
