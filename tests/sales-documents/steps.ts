import { previewedPdf, type Till } from '../support';

export const VIEW = 'sv-document-view';

/** Presses the view's button, takes the day that the calendar offers, agrees, and reads the new document's PDF. */
export async function issue(till: Till, button: string, agree = button) {
  await till.press(button, VIEW);
  await till.press('ตกลง', 'sv-datepicker');
  const question = await till.answer(agree);
  return { question, pdf: await previewedPdf(till) };
}

/** To the page of the document that was issued from the open one. */
export async function follow(till: Till, button: string, entry: string, view: string): Promise<void> {
  await till.press(button, VIEW);
  await till.press(entry, 'ion-action-sheet');
  await till.sees('฿', `${view} .sv-total-grand`);
}
