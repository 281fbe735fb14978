import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Till } from './till';
import { until } from './until';

const newFolder = (till: Till) => mkdtempSync(path.join(till.savanto.dataFolder, 'files-'));

/** Does what makes the program save a file, and gives the file's path once it is whole. */
export async function savedFile(till: Till, save: () => Promise<unknown>): Promise<string> {
  const downloadPath = newFolder(till);
  const session = await till.page.browser().target().createCDPSession();
  await session.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath, eventsEnabled: true });
  let isWhole = false;
  session.on('Browser.downloadProgress', ({ state }) => (isWhole ||= state === 'completed'));
  await save();
  await until(async () => isWhole, 'the saved file');
  await session.detach();
  return path.join(downloadPath, readdirSync(downloadPath)[0]!);
}

/** Presses the button that opens the file chooser, and chooses a file with this text. */
export async function chooseFile(till: Till, button: string, text: string, name = 'chosen.csv'): Promise<void> {
  const file = path.join(newFolder(till), name);
  writeFileSync(file, text);
  const [chooser] = await Promise.all([till.page.waitForFileChooser(), till.press(button)]);
  await chooser.accept([file]);
}
