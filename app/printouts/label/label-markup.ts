/*
 * Builds the printed form of a drug label: the style rules, the page measures and the markup
 * itself. A branch's `Party` becomes a header through `labelHeader`, and `labelMarkup` then joins
 * header, label and wording into one box per label. The page rule and the box share out the
 * paper's margins, so the two must be changed together. The type size is written on the box and
 * not in the shared styles, so labels of one job can differ in size.
 */
import type { Party } from '../../../contracts/rules';
import { type Markup, markup, words } from '../printing/markup';
import { PRINT_FONTS } from '../printing/printout';
import { type DrugLabel, type LabelWords, mealsOf, takeDescription1, takeDescription2 } from './drug-label';
import type { LabelPaperConfig } from './label-paper';

/** The branch, as it heads its labels. */
export interface LabelHeader {
  shopName?: string;
  address?: string;
  contact?: string;
}

/** Spaces follow the type, so that a label shrinks as a whole. */
export const LABEL_STYLES = `
.label-inner-container { display: flex; flex-direction: column; box-sizing: border-box; color: #000;
  font-family: ${PRINT_FONTS}; font-weight: 600; line-height: 1.45; text-align: left; overflow-wrap: anywhere;
  text-rendering: geometricPrecision; }
.label-inner-container * { margin: 0; padding: 0; font: inherit; }
.label-inner-container .shop-name { display: flex; align-items: baseline; justify-content: space-between; gap: 1em; }
.label-inner-container .date { flex: none; font-size: 0.8em; }
.label-inner-container .shop-address { margin-bottom: 0.5em; font-size: 0.8em; }
.label-inner-container .how-to-use { margin-top: 0.5em; }
.label-inner-container .label-body { margin-bottom: 0.75em; }
.label-inner-container table { width: 100%; margin: 0.5em 0 0.75em; border-collapse: collapse; table-layout: fixed; }
.label-inner-container td { padding: 0.2em 0.3em 0; border: 0.5px solid #000; text-align: center; }
.label-inner-container .name td { font-size: 0.8em; }
.label-inner-container .when-to-use { font-size: 1.2em; text-decoration: underline; text-underline-offset: 0.2em; }
.label-inner-container .label-footer { margin-top: auto; }
`;

export function labelPrintStyles({ paperWidth, paperHeight, margin }: LabelPaperConfig): string {
  // Only the side margins are set on the page; `labelMarkup` gives those at the top and bottom as
  // padding of the box, and set here too they would count twice. On 80 mm paper with 5 mm at each
  // side the page leaves 70 mm, which is the width the box is given.
  const page = `size: ${paperWidth}mm ${paperHeight}mm; margin: 0 ${margin.right}mm 0 ${margin.left}mm;`;
  return `@page { ${page} } body { margin: 0; } ${LABEL_STYLES}`;
}

/** Pages are rounded to whole pixels: a box of exactly the paper's height could spill onto a second label. */
export const labelBoxHeight = (paper: LabelPaperConfig): number => paper.paperHeight - 0.5;

/** One page-high box with its own foot. What doesn't fit is never cut: it runs on to a further label. */
export function labelMarkup(label: DrugLabel, header: LabelHeader, say: LabelWords, paper: LabelPaperConfig): Markup {
  const { paperWidth, margin, fontSize } = paper;
  // Padding counts inside the height, since the styles set `border-box`: at 50 mm of paper the box
  // is 49.5 mm, and margins of 2 mm above and below leave 45.5 mm for the text. It has to be
  // `min-height`, because `fittedLabel` tells by the box's growth that the type is still too
  // large.
  const measures = [
    'break-before:page',
    `width:${paperWidth - margin.left - margin.right}mm`,
    `min-height:${labelBoxHeight(paper)}mm`,
    `padding:${margin.top}mm 0 ${margin.bottom}mm`,
    `font-size:${fontSize}pt`,
  ];
  // Only `true` draws the dosage table; otherwise the value is `false`, which `markup` writes as
  // nothing. Without a licence number its brackets go too, since `words` skips empty parts.
  return markup`<div class="label-inner-container" style="${measures.join(';')}">
    <div class="label-header">
      <h1 class="shop-name"><span>${header.shopName} <b class="contact">${header.contact}</b></span> <span class="date">${say.date} ${label.date}</span></h1>
      <p class="shop-address">${header.address}</p>
      <p class="user">${say.patient_name}: <b>${label.to}</b></p>
      <p class="product-name">${label.medicine}</p>
      <p class="how-to-use">${takeDescription1(label, say)}<br>${takeDescription2(label, say)}</p>
    </div>
    <div class="label-body">
      ${label.displayDosageTable === true && dosageTable(label, say)}
      <p class="description">${say.description}: ${label.medicineDescription}</p>
      <p class="when-to-use">${label.suggestion}</p>
    </div>
    <p class="label-footer">${say.pharmacist}: ${words(label.from, label.licenseNo && `(${label.licenseNo})`)}</p>
  </div>`;
}

function dosageTable(label: DrugLabel, say: LabelWords): Markup {
  const meals = mealsOf(label, say);
  // Both rows come from the same list, which keeps each amount under its name. The cells need a
  // `markup` of their own: as plain strings their tags would be escaped and printed.
  return markup`<table>
    <tr class="name">${meals.map(({ name }) => markup`<td>${name}</td>`)}</tr>
    <tr class="times">${meals.map(({ amount }) => markup`<td>${amount}</td>`)}</tr>
  </table>`;
}

export function labelHeader({ name, address, province, postalCode, email, phoneNumber }: Party): LabelHeader {
  // Missing parts leave neither double blanks nor empty brackets: address A and province B with no
  // postal code and no email give "A B".
  return {
    shopName: name,
    address: words(address, province, postalCode, email && `(${email})`),
    contact: phoneNumber,
  };
}
