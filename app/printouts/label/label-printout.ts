import { AppLanguage } from '../../core/attachments';
import { Logger } from '../../core/logger';
import type { Markup } from '../printing/markup';
import type { LabelPrintConfig } from '../printing/print-config';
import { PIXELS_PER_MM, PRINT_FONTS, type Printout } from '../printing/printout';
import { type DrugLabel, type LabelTranslateMessages, type LabelWords, labelWords } from './drug-label';
import { LABEL_STYLES, type LabelHeader, labelBoxHeight, labelMarkup, labelPrintStyles } from './label-markup';
import { type LabelPaperConfig, labelPaperOf } from './label-paper';

/** Points. Below this a thermal printer blurs the Thai marks. */
const SMALLEST_TYPE = 4.5;
const TYPE_STEP = 0.25;

/** The labels as one job, a page each, in the label language unless other words are given. */
export async function labelPrintout(
  labels: readonly DrugLabel[],
  header: LabelHeader,
  config: LabelPrintConfig,
  table: LabelTranslateMessages = AppLanguage.Label,
): Promise<Printout> {
  const paper = labelPaperOf(config);
  const say = labelWords(table);
  // Measured in a stand-in typeface, a label would be given the wrong size.
  await document.fonts
    .load(`600 1em ${PRINT_FONTS}`, 'กA')
    .catch((error: unknown) => Logger.warn('label typeface not loaded', error));
  return {
    name: `drug_label_${crypto.randomUUID()}`,
    styles: labelPrintStyles(paper),
    markup: labels.map(label => fittedLabel(label, header, say, paper).text).join(''),
    width: paper.paperWidth,
    height: paper.paperHeight,
  };
}

/** The label in the largest type, up to that of the settings, in which all of it fits its paper. */
function fittedLabel(label: DrugLabel, header: LabelHeader, say: LabelWords, paper: LabelPaperConfig): Markup {
  const bench = document.createElement('div');
  bench.style.cssText = 'all:initial;position:fixed;visibility:hidden';
  const root = document.body.appendChild(bench).attachShadow({ mode: 'open' });
  const room = labelBoxHeight(paper) * PIXELS_PER_MM + 0.1;
  try {
    for (let fontSize = paper.fontSize; ; fontSize -= TYPE_STEP) {
      const drawn = labelMarkup(label, header, say, { ...paper, fontSize });
      root.innerHTML = `<style>${LABEL_STYLES}</style>${drawn.text}`;
      if (fontSize <= SMALLEST_TYPE || bench.getBoundingClientRect().height <= room) return drawn;
    }
  } finally {
    bench.remove();
  }
}
