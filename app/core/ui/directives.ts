import { Directive, ElementRef, inject, input, type OnInit } from '@angular/core';

/** Fades its element in when it is shown. */
@Directive({ selector: '[fadeIn]' })
export class FadeInDirective implements OnInit {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngOnInit(): void {
    const steps = [
      { opacity: 0, offset: 0 },
      { opacity: 1, offset: 1 },
    ];
    // Backwards: the first step already holds during the delay.
    const animation = this.element.animate(steps, {
      delay: 250,
      duration: 250,
      easing: 'ease-in-out',
      fill: 'backwards',
    });
    animation.onfinish = () => animation.cancel();
  }
}

/** Shows a scroll bar only while the pointer is over an element whose content is larger than itself. */
@Directive({
  selector: '[overflowScrollbar]',
  host: { '(pointerenter)': 'enter($event)', '(pointerleave)': 'leave($event)' },
})
export class OverflowScrollbarDirective {
  readonly direction = input<'x' | 'y'>('y');
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  enter(event: Event): void {
    if (event.target !== this.element) return;
    const own = this.size(this.element);
    const children = Array.from(this.element.children, child => this.size(child as HTMLElement));
    const content = children.reduce((sum, size) => sum + size, 0) || own;
    this.show(own > 0 && content > own);
  }

  leave(event: Event): void {
    if (event.target === this.element) this.show(false);
  }

  private size(element: HTMLElement): number {
    return (this.direction() === 'x' ? element.offsetWidth : element.offsetHeight) || 0;
  }

  private show(visible: boolean): void {
    this.element.style.setProperty(`overflow-${this.direction()}`, visible ? 'scroll' : 'hidden');
  }
}
