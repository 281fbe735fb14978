/*
 * Builds the animations with which modals and popovers come and go. Each builder takes the
 * overlay's host element, finds the moving parts inside it and gives each part an animation of its
 * own. A parent animation groups these and supplies the common duration and easing. The builders
 * only return the animation and the caller plays it: ModalService, for one, replays the entrance
 * when Escape may not close a dialog.
 */
import { type Animation, createAnimation } from '@ionic/angular';

/** Short enough that nobody at the counter waits for it. */
const DURATION = 100;

/** Where the parts of a control are: in its shadow root when it has one. */
export function getShadowRoot(element: HTMLElement, fallback: HTMLElement = element): HTMLElement | ShadowRoot {
  return element.shadowRoot ?? fallback;
}

/**
 * A selector that matches nothing gives an animation without elements, so a missing part does no
 * harm.
 */
function part(root: HTMLElement | ShadowRoot, selector: string): Animation {
  const animation = createAnimation();
  for (const element of root.querySelectorAll(selector)) animation.addElement(element);
  return animation;
}

/** Dialogs grow into place; played backwards they leave the same way. */
export function ModalEnterAnimation(element: HTMLElement): Animation {
  const root = getShadowRoot(element);
  // The backdrop ignores the pointer until the entrance is over, then the inline style is cleared
  // again.
  const backdrop = part(root, 'ion-backdrop')
    .fromTo('opacity', 0.01, 'var(--backdrop-opacity)')
    .beforeStyles({ 'pointer-events': 'none' })
    .afterClearStyles(['pointer-events']);
  // Of the 100 ms the wrapper is invisible for the first 40, fades in until 60, overshoots to 1.05
  // at 80 and settles at its true size.
  const wrapper = part(root, '.modal-wrapper, .modal-shadow')
    .beforeStyles({ opacity: 1 })
    .keyframes([
      { offset: 0, opacity: '0', transform: 'scale3d(0.8, 0.8, 0.8)' },
      { offset: 0.2, opacity: '0' },
      { offset: 0.4, opacity: '0' },
      { offset: 0.6, opacity: '1' },
      { offset: 0.8, transform: 'scale3d(1.05, 1.05, 1.05)' },
      { offset: 1, opacity: '1', transform: 'scale3d(1, 1, 1)' },
    ]);
  return createAnimation()
    .addElement(element)
    .easing('ease-in-out')
    .duration(DURATION)
    .addAnimation([backdrop, wrapper]);
}

export function ModalLeaveAnimation(element: HTMLElement): Animation {
  // Reversed, the dialog swells first, fades between 40 and 60 ms and shrinks unseen to 0.8.
  return ModalEnterAnimation(element).direction('reverse');
}

export function popoverLeaveAnimation(element: HTMLElement): Animation {
  const root = getShadowRoot(element);
  // Either may be null, which the clean-up at the end allows for.
  const content = root.querySelector<HTMLElement>('.popover-content');
  const arrow = root.querySelector<HTMLElement>('.popover-arrow');
  const contentAnimation = part(root, '.popover-content').keyframes([
    { offset: 0, opacity: '1', transform: 'scale(1)' },
    { offset: 0.2, transform: 'scale(1.05)' },
    { offset: 0.4, opacity: '1' },
    { offset: 0.6, opacity: '0' },
    { offset: 0.8, opacity: '0' },
    { offset: 1, opacity: '0', transform: 'scale(0.8)' },
  ]);
  const backdrop = part(root, 'ion-backdrop').fromTo('opacity', 'var(--backdrop-opacity)', 0);
  const wrapper = part(root, '.popover-wrapper').fromTo('opacity', 0.99, 0);
  // The clean-up runs after the last frame: taking the placement away earlier would make the
  // popover jump while it can still be seen.
  return createAnimation()
    .addElement(element)
    .easing('ease-in-out')
    .duration(DURATION)
    .afterAddWrite(() => {
      // What the entering animation set by hand to place the popover.
      element.style.removeProperty('--width');
      element.classList.remove('popover-bottom');
      for (const property of ['top', 'left', 'bottom', 'transform-origin']) content?.style.removeProperty(property);
      // `display` goes too, or an arrow hidden for one placement would stay hidden if the element
      // were shown again.
      for (const property of ['top', 'left', 'display']) arrow?.style.removeProperty(property);
    })
    .addAnimation([backdrop, wrapper, contentAnimation]);
}
