/*
 * Checks the pipes, the scroll bar directive and the leave guard as plain objects, without
 * Angular's test bed or a rendered page. An injector made for the single test supplies what each
 * class asks for, so elements, sanitizer, storage folders and alert host are small objects written
 * here. The tests then call the public methods directly and compare what comes back or what was
 * recorded. The expected times of day hold on a computer whose clock runs at UTC+7.
 */
import { registerLocaleData } from '@angular/common';
import localeTh from '@angular/common/locales/th';
import { ElementRef, Injector, LOCALE_ID, type Type } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  CustomerTypeTextPipe,
  DateTextPipe,
  LeavePageGuard,
  LeavePageHost,
  OWN_STORAGE,
  OverflowScrollbarDirective,
  SafePipe,
  type LeavePageAlert,
} from '.';

// Angular's `formatDate` throws for a locale whose data isn't registered; "th-TH" finds the data
// of "th".
registerLocaleData(localeTh);

/**
 * With empty `deps` the class is constructed without arguments, but inside the injector's context,
 * so the `inject` calls in its fields find the given values.
 */
const make = <Made>(type: Type<Made>, ...values: [provide: unknown, useValue: unknown][]): Made =>
  Injector.create({
    providers: [{ provide: type, deps: [] }, ...values.map(([provide, useValue]) => ({ provide, useValue }))],
  }).get(type);

describe('a date in the page', () => {
  const pipe = make(DateTextPipe, [LOCALE_ID, 'th-TH']);
  const moment = '2024-12-21T03:04:05.678Z';

  // No time zone is passed, so 03:04 UTC becomes 10:04 local time. The third row is a time stamp
  // in seconds, with the milliseconds as a fraction, which `readDate` multiplies by 1000 again.
  it.each([
    [moment, '21/12/24, 10:04'],
    [new Date(moment), '21/12/24, 10:04'],
    [{ seconds: Date.parse(moment) / 1000 }, '21/12/24, 10:04'],
    ['', ''],
    [null, ''],
    ['no date', 'INVALID DATE'],
  ])('%j', (value, text) => expect(pipe.transform(value, 'd/M/yy, HH:mm')).toBe(text));

  it('has the year of its day, also where the week belongs to the next one', () => {
    // 30 December 2024 is a Monday in the first ISO week of 2025: "YY" taken literally would give
    // 25, while the pipe turns it into "yy" and gives 24.
    expect(pipe.transform('2024-12-30T03:00:00.000Z', 'd MMM YY')).toBe('30 ธ.ค. 24');
  });

  it('may be told as the time since', () => {
    // The distance is counted from the current time, so the clock is set to exactly three days
    // after `moment`.
    vi.useFakeTimers({ now: new Date('2024-12-24T03:04:05.678Z') });
    expect(pipe.transform(moment, 'ago')).toBe('3 วันที่ผ่านมา');
    vi.useRealTimers();
  });
});

it('turns a customer type into its translation key', () => {
  const pipe = make(CustomerTypeTextPipe);
  // A value that isn't in the list of customer types, null included, comes back as it went in.
  expect(['grab', 'neighbour', null].map(type => pipe.transform(type))).toEqual([
    'customer.type.grab',
    'neighbour',
    null,
  ]);
});

describe('the addresses that pictures and frames may load', () => {
  // `SafePipe` reads both globals when it resolves an address and when it compares the origin of a
  // blob. The returned function runs after each test and puts them back.
  beforeEach(() => {
    vi.stubGlobal('location', { origin: 'http://savanto.localhost' });
    vi.stubGlobal('document', { baseURI: 'http://savanto.localhost/pos' });
    return () => vi.unstubAllGlobals();
  });

  // Addresses are resolved before they are compared: "/files/../admin" becomes "/admin" and so is
  // no longer below the storage folder, although its text begins like it.
  it.each([
    ['data:image/png;base64,AAAA', true],
    ['data:application/pdf;base64,AAAA', true],
    ['blob:http://savanto.localhost/5a1c', true],
    ['/files/items/1/pictureURL.jpg', true],
    ['assets/logo.png', false], // below /pos it is another folder
    ['data:text/html,<script>alert(1)</script>', false],
    ['data:image/svg+xml,<svg onload="alert(1)"/>', false],
    ['blob:https://example.com/5a1c', false],
    ['https://example.com/files/a.pdf', false],
    ['/files/../admin', false],
    ['javascript:alert(1)', false],
    ['', false],
    [null, false],
  ])('%s: %s', (address, isTrusted) => {
    // Hands back what it is given, so that the result shows which address the pipe let through.
    const sanitizer = { bypassSecurityTrustResourceUrl: (trusted: string) => trusted };
    const pipe = make(SafePipe, [DomSanitizer, sanitizer], [OWN_STORAGE, ['http://savanto.localhost/files/']]);
    expect(pipe.transform(address)).toBe(isTrusted ? address : '');
  });
});

it('shows a scroll bar while the pointer is over an element that overflows', () => {
  const properties = new Map<string, string>();
  // The direction is "y" unless set, so heights are enough: the children add up to 120, which is
  // more than the element's own 100.
  const element = {
    offsetHeight: 100,
    children: [{ offsetHeight: 60 }, { offsetHeight: 60 }],
    style: { setProperty: (name: string, value: string) => properties.set(name, value) },
  };
  const directive = make(OverflowScrollbarDirective, [ElementRef, { nativeElement: element }]);
  const at = (target: unknown) => ({ target }) as Event;
  // An event whose target is a child is ignored, so no style has been set yet.
  directive.enter(at(element.children[0]));
  expect(properties.size).toBe(0);
  directive.enter(at(element));
  expect(properties.get('overflow-y')).toBe('scroll');
  directive.leave(at(element));
  expect(properties.get('overflow-y')).toBe('hidden');
  // One child of 60 is left and fits into 100, so entering now hides the bar.
  element.children.pop();
  directive.enter(at(element));
  expect(properties.get('overflow-y')).toBe('hidden');
});

describe('leaving a page', () => {
  const unsaved = { canDeactivate: () => false };

  function guardWith(host: Partial<LeavePageHost> = {}) {
    const alerts: LeavePageAlert[] = [];
    // `push` returns the new length, so this resolves with true, as for an alert that is on the
    // screen, and keeps the alert for the test to press its buttons.
    const present = async (alert: LeavePageAlert) => alerts.push(alert) > 0;
    const guard = make(LeavePageGuard, [LeavePageHost, { forceDeactivate: false, present, ...host }]);
    return { guard, alerts };
  }

  it('needs no question when nothing is lost', () => {
    const { guard, alerts } = guardWith();
    expect([
      guard.canDeactivate(null),
      guard.canDeactivate({}),
      guard.canDeactivate({ canDeactivate: () => true }),
    ]).toEqual([true, true, true]);
    expect(guardWith({ forceDeactivate: true }).guard.canDeactivate(unsaved)).toBe(true);
    expect(alerts).toEqual([]);
  });

  it.each([
    [0, true],
    [1, false],
  ])('is decided by button %d: %s', async (button, leaves) => {
    const { guard, alerts } = guardWith();
    // Not awaited here: the promise settles only when a button's handler runs, further down.
    const answer = guard.canDeactivate(unsaved);
    expect(await guard.canDeactivate(unsaved)).toBe(false); // one question at a time
    expect(alerts).toHaveLength(1);
    alerts[0].buttons[button].handler();
    expect(await answer).toBe(leaves);
  });

  it('is refused while another alert is open, and asks again afterwards', async () => {
    const present = vi.fn().mockResolvedValue(false);
    const { guard } = guardWith({ present });
    // A false from `present` settles the question as "stay" and releases the guard; otherwise the
    // second call would return early and `present` would have been called once.
    expect(await guard.canDeactivate(unsaved)).toBe(false);
    expect(await guard.canDeactivate(unsaved)).toBe(false);
    expect(present).toHaveBeenCalledTimes(2);
  });
});
