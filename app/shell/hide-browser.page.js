// Runs in every document of every window, frames of other origins included, before the document's own scripts.
{
  /** The keys of text fields, by the codes that the browser's own shortcuts go by: Backspace, Enter, End to the arrows, Insert, Delete. */
  const caretKeys = [8, 13, 35, 36, 37, 38, 39, 40, 45, 46];

  /** @param {KeyboardEvent} event */
  const isBrowserKey = (event) => {
    const { key, keyCode, ctrlKey, metaKey, altKey, shiftKey } = event;
    const letter = keyCode >= 65 && keyCode <= 90 ? String.fromCharCode(keyCode) : '-';
    // These enlarge the interface, where the page has no use of its own for them.
    if ((ctrlKey || metaKey) && !altKey && /^[-+=0]$/.test(key)) return false;
    // Shift+F10 asks for a context menu, and Alt+F4 is the desktop's.
    if (/^(F\d+|Browser\w+)$/.test(key)) return !(shiftKey && key === 'F10') && !altKey;
    const isMac = navigator.platform.startsWith('Mac');
    // There Ctrl and Alt write and move the caret, and Ctrl+Cmd is the system's.
    if (isMac && (!metaKey || ctrlKey)) return false;
    if (isMac && altKey) return letter !== '-' && letter !== 'H';
    // Together they type a character on some keyboards.
    if (altKey && ctrlKey) return false;
    if (altKey) return /^(ArrowLeft|ArrowRight|Home)$/.test(key) || letter !== '-';
    if (!ctrlKey && !metaKey) return shiftKey && key === 'Escape';
    if (shiftKey) return key === 'Delete' || !(caretKeys.includes(keyCode) || 'VZ'.includes(letter));
    const [target] = event.composedPath();
    const editing = target instanceof HTMLElement && target.isContentEditable ? 'ACVXYZBIU' : 'ACVXYZ';
    // As in any application Ctrl+W closes the window; a Mac also ends, hides and minimizes by keys.
    const ofWindows = isMac ? 'WQHM' : 'W';
    return !(caretKeys.includes(keyCode) || (editing + ofWindows).includes(letter));
  };

  /** The browser does nothing about the event, but to the page it looks as if nobody had taken it yet. @param {Event} event */
  const leaveToPage = (event) => {
    event.preventDefault();
    let isTaken = false;
    const take = () => {
      isTaken = true;
    };
    Object.defineProperties(event, { defaultPrevented: { get: () => isTaken }, preventDefault: { value: take } });
  };

  /** @param {WheelEvent} event */
  const keepScale = (event) => event.ctrlKey && leaveToPage(event);

  /** A wheel listener makes all scrolling wait for scripts, so it is there only while Ctrl is down. @param {KeyboardEvent | PointerEvent} event */
  const followCtrl = ({ ctrlKey }) => {
    if (ctrlKey) addEventListener('wheel', keepScale, { capture: true, passive: false });
    else removeEventListener('wheel', keepScale, true);
  };

  /** The side buttons go back and forth, and a link would open in a window with bars. @param {MouseEvent} event */
  const keepPage = (event) => {
    const { button, ctrlKey, metaKey, shiftKey, altKey, target, type } = event;
    const opensAside = type !== 'mouseup' && (button === 1 || ctrlKey || metaKey || shiftKey || altKey);
    if (button > 2 || (opensAside && target instanceof Element && target.closest('a[href]'))) leaveToPage(event);
  };

  /** A file or link that nobody takes would open in the browser. @param {DragEvent} event */
  const refuseDrop = (event) => {
    const { dataTransfer, target, defaultPrevented } = event;
    if (defaultPrevented || !dataTransfer || !(target instanceof Element) || target.matches('input[type=file]')) return;
    if (target.matches(':read-write') && !dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  };

  addEventListener('keydown', (event) => event.isTrusted && isBrowserKey(event) && leaveToPage(event), true);
  addEventListener('contextmenu', leaveToPage, true);
  for (const type of /** @type {const} */ (['keydown', 'keyup', 'pointerover'])) addEventListener(type, followCtrl, true);
  for (const type of /** @type {const} */ (['mouseup', 'click', 'auxclick'])) addEventListener(type, keepPage, true);
  // Once the drag has begun, so that it comes after the page's own listeners.
  addEventListener('dragenter', () => addEventListener('dragover', refuseDrop), true);
}
