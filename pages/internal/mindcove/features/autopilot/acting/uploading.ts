import { sleep } from './sleep.ts';

/** How long a click may take to ask for a file, in milliseconds. */
const patience = 250;

/** Hands over a file as a user does who picks it. `click` presses what asks for it. False when nothing has asked. */
export async function handOverFile(element: Element, file: File, click: () => Promise<unknown>): Promise<boolean> {
  const isFileInput = (one: Element | null): one is HTMLInputElement => one instanceof HTMLInputElement && one.type === 'file';
  const input = isFileInput(element) ? element : ((await askedBy(click)) ?? element.querySelector('input[type="file"]'));
  if (!isFileInput(input)) return false;
  const given = new DataTransfer();
  given.items.add(file);
  input.files = given.files;
  for (const type of ['input', 'change']) input.dispatchEvent(new Event(type, { bubbles: true }));
  return true;
}

/** The field that asks for a file because of that click. What the user asks for meanwhile opens as usual. */
async function askedBy(click: () => Promise<unknown>): Promise<HTMLInputElement | undefined> {
  const { prototype } = HTMLInputElement;
  const { click: press, showPicker } = prototype;
  let asked: HTMLInputElement | undefined;
  const end = new AbortController();
  let isUsers = false;
  const hear = ({ isTrusted }: Event) => {
    isUsers = isTrusted;
  };
  for (const type of ['pointerdown', 'click', 'keydown']) addEventListener(type, hear, { capture: true, signal: end.signal });
  const catching = (open: () => void) =>
    function (this: HTMLInputElement) {
      const isOurs = this.type === 'file' && !asked && !(window.event ? window.event.isTrusted : isUsers);
      if (isOurs) asked = this;
      else open.call(this);
    };
  Object.assign(prototype, { click: catching(press), showPicker: catching(showPicker) });
  try {
    await click();
    for (let waited = 0; waited < patience && !asked; waited += 25) await sleep(25);
  } finally {
    end.abort();
    // All elements have this one; the other is the field's own.
    Reflect.deleteProperty(prototype, 'click');
    prototype.showPicker = showPicker;
  }
  return asked;
}
