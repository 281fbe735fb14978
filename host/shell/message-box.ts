/*
 * Builds a message box as one HTML string: the sign of its type, the escaped texts, the buttons
 * and a script for the Escape key. A button is known by its position in `buttons`, and `answer`
 * receives that index as a string. `cancelIdOf` settles which index stands for a cancelled box,
 * here and in the windowless shell alike.
 */
import type { MessageBox } from './shell';
import { documentPage } from './document-page';

const SIGNS: Record<MessageBox['type'], string> = {
  none: '',
  info: '<circle cx="12" cy="12" r="10" fill="#0b7285"/><path d="M12 11v6M12 7v.5" stroke="#fff"/>',
  question:
    '<circle cx="12" cy="12" r="10" fill="#0b7285"/><path d="M9.2 9.5a2.8 2.8 0 1 1 4 2.5c-.8.4-1.2.9-1.2 2M12 17v.3" stroke="#fff"/>',
  warning:
    '<path d="M12 3 22.5 21H1.500z" fill="#fcce3e" stroke="#fcce3e"/><path d="M12 10v5M12 18v.2" stroke="#2f3a4e"/>',
  error: '<circle cx="12" cy="12" r="10" fill="#eb294b"/><path d="m8.500 8.500 7 7m0-7-7 7" stroke="#fff"/>',
};

/**
 * Follows the shared style in the page, so its rules win over equal ones there. The text is pinned
 * to the second column, and `pre-line` keeps the line breaks of a message.
 */
const STYLE = `
  body { display: grid; grid-template: 1fr auto / auto 1fr; gap: 0 16px; width: 440px; padding: 24px; align-content: start; }
  svg { width: 40px; height: 40px; fill: none; stroke-width: 2; stroke-linecap: round; stroke-linejoin: round; }
  div { grid-column: 2; white-space: pre-line; overflow-wrap: anywhere; }
  p { margin: 0; font-size: 16px; }
  p + p { margin-top: 6px; color: #5b687d; font-size: 14px; }
  footer { grid-column: 1 / -1; display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 10px; margin-top: 24px; }
`;

/** The document of a message box. A pressed button reports its index through the binding \`answer\`. */
export function messageBoxPage(box: MessageBox): string {
  const { type, title, message, detail, buttons } = box;
  const defaultId = box.defaultId ?? 0;
  const body = `
    ${SIGNS[type] && `<svg viewBox="0 0 24 24" aria-hidden="true">${SIGNS[type]}</svg>`}
    <div role="alertdialog"><p>${escapeHtml(message)}</p>${detail ? `<p>${escapeHtml(detail)}</p>` : ''}</div>
    <footer>${buttons
      .map(
        (text, id) =>
          `<button onclick="answer('${id}')" ${id === defaultId ? 'class="main" autofocus' : ''}>${escapeHtml(text)}</button>`,
      )
      .join('')}</footer>
    <script>addEventListener('keydown', event => { if (event.key === 'Escape') answer('${cancelIdOf(box)}'); })</script>`;
  return documentPage(title, STYLE, body);
}

/**
 * Without a `cancelId` the last button counts: three buttons give 2. An explicit 0 is kept.
 */
export const cancelIdOf = ({ cancelId, buttons }: MessageBox) => cancelId ?? buttons.length - 1;

/**
 * Replaces in a single pass, so the `&` of a new reference isn't escaped again: `"` becomes
 * `&#34;`.
 */
const escapeHtml = (text: string) => text.replace(/[&<>"']/g, char => `&#${char.charCodeAt(0)};`);
