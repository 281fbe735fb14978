/*
 * Edits the dates, references, credit days and parties at the head of a document. Dates and
 * references sit in a form group, credit and due date in signals, and the parties in a plain
 * record, which getData brings together. ngOnInit fills them from the document, and
 * ngAfterViewInit passes the stored parties to the pickers once those exist. The owner may suggest
 * parties, and calls invalid to show faults.
 */
import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  booleanAttribute,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
  viewChildren,
  type AfterViewInit,
  type OnInit,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { addDays, addYears, startOfDay } from 'date-fns';
import { toNumber, type Party } from '../../../contracts/rules';
import type { TradeDocument } from '../../core/documents';
import { readDate } from '../../core/utils';
import { ContactComponent } from '../../widgets/contact-picker';
import { DatepickerInput } from '../../widgets/dates';
import { SharedCommonModule } from '../../widgets/shared';
import { TextField, focusFault, showFaults, textControl, type FieldRules } from '../../widgets/text-fields';
import { PARTY_NAMES, dueDateOf, headerData, type DocumentHeaderData, type PartyName } from './header-rules';

const TEXTS = 'database.document_form.header.';
const IN_THE_HEAD = 'แสดงอยู่ส่วนหัวเอกสาร';
/**
 * Both references share one limit and one fault text, and differ in their label.
 */
const reference = (label: string): FieldRules => ({ label: TEXTS + label, max: 60, faults: `${TEXTS}ref_no_too_long` });

/**
 * Describes one contact picker. The name links it to the party it edits, both in the parties
 * record and in the stored document.
 */
interface PartyField {
  name: PartyName;
  /** Its group among the form's texts. */
  texts: string;
  /** Asks first whether to choose among the contacts or the customers. */
  asks?: boolean;
  isCustomer?: boolean;
  isLocked?: boolean;
  /**
   * Hidden fields are filtered out of the groups, but their party stays in the record and is still
   * handed over by getData.
   */
  isHidden?: boolean;
}

/** The head of a document's form: dates, references, credit and parties. It reads its document once. */
@Component({
  selector: 'sv-document-form-header',
  imports: [ContactComponent, DatepickerInput, ReactiveFormsModule, SharedCommonModule, TextField],
  templateUrl: './document-form-header.html',
  styleUrl: './document-form-header.css',
  host: { class: 'sv-section' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentFormHeader implements OnInit, AfterViewInit {
  readonly documentModel = input<TradeDocument | null>();
  /** The key of the party fields' texts. */
  readonly translate = input.required<string>();
  readonly hideFrom = input(false, { transform: booleanAttribute });
  readonly hideTo = input(false, { transform: booleanAttribute });
  readonly isShipping = input(false, { transform: booleanAttribute });
  readonly sentDate = input(false, { transform: booleanAttribute });
  readonly creditSale = input(false, { transform: booleanAttribute });
  readonly toEditable = input(true, { transform: booleanAttribute });
  /** The recipient's contact person may be a contact as well as a customer. */
  readonly toContactToggle = input(true, { transform: booleanAttribute });
  readonly toIsCustomer = input(false, { transform: booleanAttribute });
  /** The user has changed something. */
  readonly onChange = output();

  protected readonly texts = TEXTS;
  protected readonly inTheHead = IN_THE_HEAD;
  protected readonly creditChoices = [0, 7, 15, 30, 60, 90];
  /**
   * Counted from the moment the form is created; the limit does not move while it stays open.
   */
  protected readonly lastDate = addDays(new Date(), 31);
  protected readonly lastSentDate = addYears(new Date(), 1);
  protected readonly references = { refNo: reference('ref_no'), refNo2: reference('ref_no2') };
  /**
   * A new document starts today at local midnight, written in UTC. At UTC+7, midnight on 4 May is
   * stored as 17:00 on 3 May, so the string must be read as a moment and not cut to its day.
   */
  protected readonly form = new FormGroup({
    date: new FormControl<string | null>(startOfDay(new Date()).toISOString()),
    sentDate: new FormControl<string | null>(null),
    refNo: textControl(this.references.refNo),
    refNo2: textControl(this.references.refNo2),
  });
  /**
   * Credit and due date stand outside the form group, so its valueChanges does not report them.
   */
  protected readonly creditSaleDays = signal(0);
  protected readonly dueDate = signal<string | null>(null);
  protected readonly isDateMissing = signal(false);

  /**
   * The order of groups and fields matters: ngAfterViewInit matches pickers to fields by position.
   * Shipping comes last, so adding it leaves the earlier positions as they are.
   */
  protected readonly groups = computed(() => {
    const issuer: PartyField[] = [
      { name: 'from', texts: 'from', isHidden: this.hideFrom() },
      { name: 'fromContact', texts: 'from_contact' },
    ];
    const recipient: PartyField[] = [
      {
        name: 'to',
        texts: 'to',
        isCustomer: this.toIsCustomer(),
        isLocked: !this.toEditable(),
        isHidden: this.hideTo(),
      },
      { name: 'toContact', texts: 'to_contact', asks: this.toContactToggle() },
    ];
    const shipping: PartyField[] = [
      { name: 'shipTo', texts: 'ship_to', asks: true },
      { name: 'shipBy', texts: 'ship_by' },
    ];
    return [
      { title: 'ข้อมูลผู้ออกเอกสาร', subtitle: IN_THE_HEAD, fields: issuer },
      { title: 'ข้อมูลผู้รับเอกสาร', subtitle: IN_THE_HEAD, fields: recipient },
      ...(this.isShipping()
        ? [{ title: `${TEXTS}shipping_title`, subtitle: `${TEXTS}shipping_subtitle`, fields: shipping }]
        : []),
    ].map(group => ({ ...group, fields: group.fields.filter(({ isHidden }) => !isHidden) }));
  });

  /** A party without a field keeps what the document holds. */
  private readonly parties: Partial<Record<PartyName, Party>> = {};
  /**
   * Listed in the order they stand in the view, which has to agree with the flattened groups.
   */
  private readonly pickers = viewChildren(ContactComponent);
  private readonly dateInput = viewChild<DatepickerInput>('date');
  private readonly dateInputs = viewChildren(DatepickerInput);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    // Fires for each change of a date or reference control, so the form is filled with emitEvent
    // off.
    this.form.valueChanges.pipe(takeUntilDestroyed()).subscribe(() => this.onChange.emit());
  }

  ngOnInit(): void {
    const document = this.documentModel();
    // A missing date becomes null, the empty value of the date controls.
    const iso = (date: unknown) => readDate(date)?.toISOString() ?? null;
    this.creditSaleDays.set(toNumber(document?.creditSaleDays));
    this.dueDate.set(iso(document?.dueDate));
    this.form.patchValue({ sentDate: iso(document?.sentDate) }, { emitEvent: false });
    // Credit and sent date are taken even from a document without an id. Date, references and
    // parties need one, so a new document keeps today's date and empty references.
    if (!document?._id) return;
    const stored = { date: iso(document.date), refNo: document.refNo ?? '', refNo2: document.refNo2 ?? '' };
    this.form.patchValue(stored, { emitEvent: false });
    // Takes all parties, those without a visible field included, so saving does not lose them.
    for (const name of PARTY_NAMES) this.parties[name] = document[name];
  }

  ngAfterViewInit(): void {
    const document = this.documentModel();
    if (!document?._id) return;
    const fields = this.groups().flatMap(group => group.fields);
    // The index runs over visible fields only. Normally 0 is from, 1 fromContact and 2 to; with
    // hideFrom, 0 is fromContact and 1 is to. A picker without a field at its index would throw
    // here.
    this.pickers().forEach((picker, index) => void picker.selectContact(document[fields[index].name]));
  }

  /** Who stands in the document unless the user picks somebody. The field stays free for that. */
  suggest(name: PartyName, party: Party | null | undefined): void {
    // Fills a gap but does not replace a party that has an id. The record is no signal and no
    // event is sent, so a suggestion does not count as a change by the user.
    if (party && !this.parties[name]?._id) this.parties[name] = party;
  }

  getData(): DocumentHeaderData {
    const credit = { creditSaleDays: this.creditSaleDays(), dueDate: this.dueDate() };
    // Parties are spread last, and getRawValue includes controls that are disabled. The current
    // time is passed in, so headerData need not read the clock.
    return headerData({ ...this.form.getRawValue(), ...credit, ...this.parties }, new Date());
  }

  /** Shows what is wrong, and puts the cursor there. */
  invalid(): boolean {
    // Set before the date is looked for below, which reads this signal. Null and an empty string
    // both count as missing.
    this.isDateMissing.set(!this.form.value.date);
    // Runs before the dates are judged, so long references are marked even when a date takes the
    // cursor.
    const hasLongReference = showFaults(this.form);
    // A missing document date comes first; otherwise the first date input that calls itself
    // invalid.
    const wrongDate = this.isDateMissing() ? this.dateInput() : this.dateInputs().find(({ invalid }) => invalid);
    // One place gets the cursor, and a date goes before a reference.
    if (wrongDate) wrongDate.focus();
    else if (hasLongReference) focusFault(this.element);
    return !!wrongDate || hasLongReference;
  }

  protected setCreditSaleDays(days: number): void {
    this.creditSaleDays.set(days);
    // The due date follows from the document date and the days just chosen, so changing either one
    // recalculates it.
    this.dueDate.set(dueDateOf(this.form.controls.date.value, days));
    this.onChange.emit();
  }

  protected dateChanged(date: string | null): void {
    // An empty string marks the date as missing at once; null does not, and shows as missing only
    // when invalid is called.
    this.isDateMissing.set(date === '');
    // Overwrites the due date with one counted from the new date. Nothing is emitted here; a
    // change of the date control is reported by valueChanges.
    this.dueDate.set(dueDateOf(date, this.creditSaleDays()));
  }

  protected choose(name: PartyName, party: Party | undefined): void {
    // An undefined party clears the entry, and a later suggest may then fill it again.
    this.parties[name] = party;
    this.onChange.emit();
  }
}
