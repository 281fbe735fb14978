/** Whether the pressed keys are those of an accelerator such as "Shift+CmdOrCtrl+Z". */
export function isAccelerator(event: KeyboardEvent, accelerator: string, isMac: boolean): boolean {
  const keys = accelerator.split('+');
  const needsCommand = keys.includes('Command') || (isMac && keys.includes('CmdOrCtrl'));
  return (
    // The key's place, not its letter: that one is Thai half of the day.
    event.code === `Key${keys.at(-1)}` &&
    event.metaKey === needsCommand &&
    event.ctrlKey === (!isMac && keys.includes('CmdOrCtrl')) &&
    event.shiftKey === keys.includes('Shift') &&
    !event.altKey
  );
}

/** The accelerator as the keyboard shows it; the command key is on Apple's keyboards only. */
export function acceleratorText(accelerator: string | undefined, isMac: boolean): string {
  if (!accelerator || (!isMac && accelerator.includes('Command'))) return '';
  if (!isMac) return accelerator.replace('CmdOrCtrl', 'Ctrl').replace('Shift+Ctrl', 'Ctrl+Shift');
  return accelerator
    .replace(/Cmd(OrCtrl)?|Command/, '⌘')
    .replace('Shift', '⇧')
    .replaceAll('+', '');
}
