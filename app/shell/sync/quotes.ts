/** Shown for the moment before the sale screen opens. */
export const quotes = [
  'Where there is life, there is hope. #old_proverb',
  'Hope is the thing with feathers. #dickinson',
  'The sun is new each day. #heraclitus',
  'Fall seven times, stand up eight. #japanese_proverb',
  'While I breathe, I hope. #latin_saying',
  'Well begun is half done. #old_proverb',
  'Every day is a little life. #schopenhauer',
  'The best way out is always through. #frost',
];
