/**
 * The alert on top, if one is open. Asked of the page itself and not of the controls' own controller, whose
 * answer comes later: a key must be dropped or kept before the browser acts on it.
 */
export function openAlert(): HTMLIonAlertElement | undefined {
  if (typeof document === 'undefined') return undefined;
  return [...document.querySelectorAll('ion-alert')].filter(alert => !alert.classList.contains('overlay-hidden')).pop();
}
