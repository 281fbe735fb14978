/*
 * Shows a PDF in a frame and lets it be printed or saved. Loading either takes the finished file
 * from the request or has the templates described and drawn by the worker, which may send a first
 * page to look at meanwhile. Both ways end in `show`, which swaps the object URL in the frame, and
 * then in `whole`, which holds the complete file. One abort signal, raised when the component is
 * destroyed, runs through describing, drawing and showing.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  input,
  signal,
  viewChild,
  type OnInit,
} from '@angular/core';
import { DomSanitizer, type SafeResourceUrl } from '@angular/platform-browser';
import { addIcons } from 'ionicons';
import { chevronBack, downloadOutline, printOutline } from 'ionicons/icons';
import type { BehaviorSubject } from 'rxjs';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { saveFile } from '../../services/shared';
import { SharedListModule } from '../../widgets/shared';
import type { Paper, Section } from './description';
import type { Progress } from './draw-pdf';
import { paperOf, pdfBlob } from './finished-pdfs';
import { PdfPrinting } from './pdf-printing';
import { renderPdf, type OnBegun } from './render-pdf';

addIcons({ chevronBack, downloadOutline, printOutline });

/** A long report takes its time to describe itself. */
interface Described {
  describe(onBegun: OnBegun, closing: AbortSignal): Section | Section[] | Promise<Section>;
}

/**
 * `pdf` wins if both are given. With neither, nothing can be drawn, and the preview shows its
 * failure.
 */
export interface PdfPreviewRequest {
  fileName: string;
  title?: string;
  /** Several become one file, in which each numbers its own pages. */
  pdfTemplate?: Described | readonly Described[];
  /** In place of templates, one that is finished. */
  pdf?: Blob;
}

/** The browser's own viewer under our Print and Save. */
@Component({
  selector: 'sv-pdf-preview',
  imports: [SharedListModule],
  host: { class: 'sv-page', tabindex: '-1', '(window:blur)': 'keepKeys()' },
  templateUrl: './pdf-preview.html',
  styles: ':host { outline: none } iframe { flex: 1; min-height: 0; border: 0 }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PdfPreview implements OnInit {
  readonly request = input.required<PdfPreviewRequest>();
  readonly canDismissSubject = input<BehaviorSubject<boolean>>();

  /** What the viewer shows: of a long report, at first only its first page. */
  protected readonly shown = signal<SafeResourceUrl | undefined>(undefined);
  /**
   * Set only from the complete file; the early first page goes to `shown` alone.
   */
  protected readonly whole = signal<Blob | undefined>(undefined);
  protected readonly progress = signal<Progress | undefined>(undefined);
  protected readonly hasFailed = signal(false);
  protected readonly isPrinting = signal(false);

  private readonly viewer = viewChild<ElementRef<HTMLIFrameElement>>('viewer');
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly sanitizer = inject(DomSanitizer);
  private readonly printing = inject(PdfPrinting);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly closing = new AbortController();
  /**
   * The object URL now in the frame. It holds its blob in memory until it is revoked, on the next
   * `show` or on destruction.
   */
  private address = '';
  /**
   * The paper of the first described section. It stays unset for a finished PDF, whose size
   * `print` reads from the file.
   */
  private paper?: Paper;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      // Ends the worker if it is still drawing; `load` then keeps quiet about the failure.
      this.closing.abort();
      URL.revokeObjectURL(this.address);
    });
  }

  ngOnInit(): void {
    // Not in the constructor, where a required input can't be read yet.
    void this.load();
  }

  protected close(): void {
    void this.element.closest('ion-modal')?.dismiss();
  }

  protected save(pdf: Blob): void {
    saveFile(this.request().fileName, pdf);
  }

  protected async print(pdf: Blob): Promise<void> {
    if (this.isPrinting()) return;
    this.isPrinting.set(true);
    try {
      const paper = this.paper ?? (await paperOf(pdf));
      // Escape at the question closes only the question.
      this.canDismissSubject()?.next(false);
      // Dismissal is allowed again even if the question fails, or the preview could stay locked.
      const printer = await this.printing.choosePrinter(paper).finally(() => this.canDismissSubject()?.next(true));
      if (printer === 'canceled') return;
      // Without a printer from the host, the browser's own print dialog for the frame takes over.
      if (printer === 'no-printer') return this.viewer()?.nativeElement.contentWindow?.print();
      await this.printing.send(pdf, this.request().fileName, paper, printer.name);
      void this.toast.success(this.i18n.text('pdf.printed'));
    } catch (error) {
      Logger.warn('PDF not printed', error);
      void this.toast.danger(this.i18n.text('pdf.not_printed'));
    } finally {
      this.isPrinting.set(false);
    }
  }

  /** With the focus in the viewer, Escape is lost and F5 reloads the program. It gets there only after this event. */
  protected keepKeys(): void {
    setTimeout(() => document.activeElement === this.viewer()?.nativeElement && this.element.focus());
  }

  private async load(): Promise<void> {
    try {
      const pdf = await this.make();
      // `show` throws once the preview is closed, so `whole` is then left unset.
      this.show(pdf);
      this.whole.set(pdf);
    } catch (error) {
      if (this.closing.signal.aborted) return;
      Logger.warn('PDF not made', error);
      this.hasFailed.set(true);
    }
  }

  private async make(): Promise<Blob> {
    const { pdfTemplate = [], pdf } = this.request();
    if (pdf) return pdf;
    const bytes = await renderPdf(onBegun => this.describe([pdfTemplate].flat(), onBegun), {
      onFirstPage: page => this.show(pdfBlob(page)),
      onProgress: progress => this.progress.set(progress),
      signal: this.closing.signal,
    });
    return pdfBlob(bytes);
  }

  private async describe(templates: readonly Described[], onBegun: OnBegun): Promise<Section[]> {
    // The templates are described at the same time, but their sections keep the order of the
    // request.
    const sections = (
      await Promise.all(templates.map(template => template.describe(onBegun, this.closing.signal)))
    ).flat();
    this.paper = sections.at(0)?.paper;
    return sections;
  }

  private show(pdf: Blob): void {
    // After destruction nobody would revoke a new URL, so none may be created.
    this.closing.signal.throwIfAborted();
    URL.revokeObjectURL(this.address);
    this.address = URL.createObjectURL(pdf);
    // Angular refuses a plain string as the source of a frame. This one is made here from a blob,
    // and its fragment asks the viewer to hide its toolbar and fit the page to the width.
    this.shown.set(this.sanitizer.bypassSecurityTrustResourceUrl(`${this.address}#toolbar=0&view=FitH`));
  }
}
