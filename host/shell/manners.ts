/**
 * Taught to every page in a window, so that nothing of the browser shows through. The page still hears every event;
 * only the browser doesn't act on it. What is allowed is listed, since each version of the browser brings new keys.
 * Keys are known by their places: with the Thai layout they type other letters, and the browser acts all the same.
 *
 * The browser asks whether a window may close only when its page objects, and only after the user has touched it: the
 * evaluation of this text counts as a touch.
 */
export const MANNERS = `{
  const refuse = (type, isBrowsers = () => true) =>
    addEventListener(type, event => isBrowsers(event) && event.preventDefault(), { capture: true, passive: false });
  const isMac = navigator.platform.startsWith('Mac');
  const EDITS = /^(Key[ACVXYZ]|Arrow.*|Home|End|Backspace|Delete|Insert)$/;
  const EDITS_WITH_SHIFT = /^(Key[VZ]|Arrow.*|Home|End)$/;
  const OWN_KEYS = /^(F\\d+|Browser.*|Launch.*|ContextMenu|Help)$/;

  refuse('beforeunload');
  refuse('keydown', event => {
    const { code, key, altKey, shiftKey } = event;
    const [field] = event.composedPath();
    const isInField = field.isContentEditable || field.matches?.('input, textarea');
    // Alt and F4 are the window's close button; the other Alt key, and Apple's, type letters.
    if (altKey && code === 'F4') return false;
    if (OWN_KEYS.test(code) || OWN_KEYS.test(key) || (shiftKey && code === 'Escape')) return true;
    if (event.getModifierState('AltGraph')) return false;
    if (!event.ctrlKey && !event.metaKey) return altKey && !(isMac && isInField);
    if (altKey) return true;
    if (!isInField) return shiftKey || code !== 'KeyC';
    return !(shiftKey ? EDITS_WITH_SHIFT : EDITS).test(code);
  });
  refuse('wheel', event => event.ctrlKey || event.metaKey);
  // The mouse's buttons for back and forward, and links into a new tab.
  refuse('mouseup', event => event.button > 2);
  refuse('auxclick');
  refuse('click', event => (event.ctrlKey || event.metaKey || event.shiftKey) && event.composedPath().some(on => on.href));
  refuse('contextmenu');
  refuse('dragstart', event => !event.target.matches?.('[draggable=true]'));
  refuse('dragover');
  refuse('drop');
}`;
