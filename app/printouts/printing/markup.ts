/** Text that is markup already. Everything else is escaped on its way into a printout. */
export class Markup {
  constructor(readonly text: string) {}
}

export type Content = Markup | string | number | false | null | undefined | readonly Content[];

/** Printouts are written as text, not as templates: they must be printable when no screen shows them. */
export function markup(parts: TemplateStringsArray, ...values: Content[]): Markup {
  return new Markup(parts.reduce((text, part, index) => text + written(values[index - 1]) + part));
}

function written(content: Content): string {
  if (content instanceof Markup) return content.text;
  if (content === false || content === null || content === undefined) return '';
  if (typeof content === 'object' && Array.isArray(content)) return content.map(written).join('');
  return String(content).replace(/[&<>"']/g, sign => `&#${sign.charCodeAt(0)};`);
}

/** The parts that are there, with a blank between them. */
export const words = (...parts: (string | number | false | null | undefined)[]): string =>
  parts.filter(Boolean).join(' ');

/** A component's element that shows markup, and is written anew only when the markup has changed. */
export class MarkupView {
  private shown = '';

  constructor(private readonly host: HTMLElement) {}

  show(content: Markup | undefined): HTMLElement | undefined {
    const text = content?.text ?? '';
    // Not a binding: the framework's sanitiser would strip the codes, which are SVG, and the sizes.
    if (text !== this.shown) this.host.innerHTML = this.shown = text;
    return (this.host.firstElementChild as HTMLElement | null) ?? undefined;
  }
}
