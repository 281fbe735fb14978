/*
 * Builds the receipt's stylesheet as one string when the module loads, with the shared print fonts
 * set in behind Tahoma. Each selector starts with .receipt-content, so on a screen the rules leave
 * the rest of the page alone. The reset on .receipt-content * weighs less than the class rules
 * after it, which is why those can give paddings and margins back. The slip's element has to
 * supply --top, --number and --bottom, as no var() here has a fallback. --top needs a unit even at
 * zero, since max(8px, 0) is invalid CSS; with 5px the gap is 8px, with 20px it is 20px.
 */
import { PRINT_FONTS } from '../printing/printout';

/** The slip's look, on paper and on screen. Its measures stand on the slip's own element. */
export const SLIP_STYLES = `
.receipt-content { box-sizing: content-box; color: #000; font-family: Tahoma, ${PRINT_FONTS}; font-weight: 400;
  line-height: 1.5; font-variant-numeric: tabular-nums; overflow-wrap: anywhere; text-align: left; }
.receipt-content * { margin: 0; padding: 0; }
.receipt-content :is(h1, h2) { font: inherit; font-weight: 700; }
.receipt-content .document-header { padding: var(--top) 0 8px; border-bottom: 1px dashed #000; text-align: center; }
.receipt-content .user-avatar img { width: 120px; max-width: 100%; border-radius: 4px; }
.receipt-content .shop-name { margin-bottom: 4px; }
.receipt-content .paid-at { margin-top: 1.5em; }
.receipt-content .code { display: flex; justify-content: center; }
.receipt-content .code > * { flex: none; }
.receipt-content .receipt-barcode { margin-top: 6px; }
.receipt-content .receipt-document-no { font-weight: 700; }
.receipt-content .receipt-to { margin-top: 8px; padding-top: 8px; border-top: 1px dashed #000; text-align: left; }
.receipt-content .document-body { margin-top: max(8px, var(--top)); }
.receipt-content .order { display: flex; gap: 4px; margin-bottom: 2px; }
.receipt-content .order-no { flex: none; min-width: var(--number); text-align: right; }
.receipt-content .item-name { flex: 1; min-width: 0; }
.receipt-content .order-sum { display: flex; flex-wrap: wrap; align-items: flex-end; column-gap: 8px; }
.receipt-content .order-sum > :first-child { flex: 1 1 min-content; overflow-wrap: break-word; min-width: 0; }
.receipt-content .whole { display: inline-block; }
.receipt-content .price { margin-left: auto; text-align: right; white-space: nowrap; }
.receipt-content .sums { margin-top: 8px; padding: 12px 0 8px; border-top: 1px dashed #000; }
.receipt-content .sum { display: flex; flex-wrap: wrap; column-gap: 8px; text-align: right; }
.receipt-content .sum > :first-child { flex: 1 1 min-content; overflow-wrap: break-word; min-width: 0; }
.receipt-content .sum > .price { min-width: 3.25em; }
.receipt-content .total { padding: 2px 0 6px; font-weight: 700; line-height: 2.6; white-space: nowrap; }
.receipt-content .total > * { transform: scaleY(2); }
.receipt-content .receipt-vat-message { font-weight: 700; text-align: right; }
.receipt-content .receipt-remark { padding: 12px 0; white-space: pre-line; }
.receipt-content .document-footer { margin-top: max(8px, var(--top)); padding-top: 8px; border-top: 1px dashed #000;
  text-align: center; }
.receipt-content .promptpay-mark { display: inline-block; width: 118px; max-width: 100%; margin-top: 4px; border: 1px solid #000; border-radius: 4px;
  font-size: 14px; font-weight: 700; line-height: 22px; }
.receipt-content .qrcode-content { width: 140px; }
.receipt-content .receipt-message { padding: 12px 0; text-align: center; white-space: pre-line; }
.receipt-content .rule { color: #ddd; white-space: nowrap; overflow: hidden; }
.receipt-content .receipt-message .rule { padding-bottom: 8px; }
.receipt-content .footer-end { margin-top: var(--bottom); text-align: center; }
`;

export const SLIP_PRINT_STYLES = `@page { margin: 0; } body { margin: 0; } ${SLIP_STYLES}`;
