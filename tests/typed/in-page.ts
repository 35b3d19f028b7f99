/** What `find` puts into a page: all that can be pressed there now, and all fields, each under a name that it has again after a reload. */
export interface Finder {
  /** The id of the only component whose inside counts: without it none does, for each has a turn of its own. */
  component?: string;
  /** Whether one still stands in the component of this kind as when one went inside. */
  isInside?(kind: string): boolean;
  /** Whether a menu or a dialog lies open without this button in it. */
  isCovered(name: string): boolean;
  buttons(): string[];
  /** The names of the fields in which somebody writes words, by the fields' own account. */
  fields(): string[];
  press(name: string): boolean;
  /** Waits until nothing is drawn any more, and answers for how many milliseconds that has been so. */
  rest(): Promise<number>;
  /** The position of a field once it rests, and whether Escape gives it up, as in a title that is written in place. */
  aim(name: string): Promise<{ x: number; y: number; isTitle: boolean } | undefined>;
  /** Whether what is typed now goes there. */
  takesKeys(name: string): boolean;
  read(name: string): string | undefined;
  /** Gives it the focus, as whoever goes on there does, and reads it. */
  enter(name: string): string | undefined;
  /** A place beside what is open, where there is nothing to press. */
  beside(): { x: number; y: number };
}

declare global {
  var finder: Finder;
}

export function find(): void {
  const written =
    'textarea, input:not([type]), input:is([type=text], [type=email], [type=url], [type=tel]), [contenteditable]:not([contenteditable=false])';
  const exempt = ':disabled, [readonly], [role=searchbox], [role=combobox], #qzclipboard, [data-passing], [data-private], [data-private] *';
  const pressed = 'button, summary, [role=menuitem], [role=tab], article[tabindex="0"], [role=button], [role=gridcell], .calendar-day, td';
  const frames = 'dialog, [popover], aside, section, nav, header, [role=toolbar], [role=menu], [role=dialog], [role=group]';

  const all = (selector: string) => {
    const roots: ParentNode[] = [document];
    for (const root of roots) for (const { shadowRoot } of root.querySelectorAll('*')) if (shadowRoot) roots.push(shadowRoot);
    return roots.flatMap((root) => [...root.querySelectorAll<HTMLElement>(selector)]);
  };
  const topmost = () => [...document.querySelectorAll('dialog:modal')].at(-1);
  const isInReach = (element: HTMLElement) => {
    const modal = topmost();
    const { width, height } = element.getBoundingClientRect();
    const isShown = element.checkVisibility({ visibilityProperty: true, opacityProperty: true }) && width > 4 && height > 4;
    const component = element.closest('.qzWFCompCls');
    if (component && !element.closest(`[id="${finder.component}"]`)) return false;
    return isShown && !element.closest('[inert]') && (!modal || modal.contains(element));
  };
  /** The text without what the walk has written, also into the middle of its own words: a thing keeps its name. */
  const withoutTyped = (text: string): string => {
    const rest = text.replace(/Typed\d+x/g, '');
    return rest === text ? text : withoutTyped(rest);
  };
  const nameOf = (element: HTMLElement) => {
    const { labels } = element as Partial<HTMLInputElement>;
    const name = element.ariaLabel || labels?.[0]?.textContent || element.getAttribute('placeholder') || element.textContent || element.id;
    return withoutTyped(name).trim().replace(/\s+/g, ' ').slice(0, 60);
  };
  const named = (elements: HTMLElement[]) => {
    const found = new Map<string, HTMLElement>();
    for (const element of elements.filter(isInReach)) {
      const frame = element.parentElement?.closest<HTMLElement>(frames);
      const where = element.closest('.qzWFCompCls') ? 'component' : withoutTyped(frame?.ariaLabel ?? '') || frame?.classList[0] || '';
      const name = `${where}: ${nameOf(element)}`;
      if (!found.has(name)) found.set(name, element);
    }
    return found;
  };
  /** Tools and rows of a menu do something each, whatever they look like. */
  const isTool = (button: HTMLElement) => button.matches('.qz-btn, .qz-tool, .qz-menu .qz-row, nav *, [role=toolbar] *');
  /** The buttons without most of those that are alike, such as colours, signs or days: two stand for all. */
  const withoutMany = (buttons: HTMLElement[]) => {
    const looks = new Map<string, HTMLElement[]>();
    const lookOf = (button: HTMLElement) => `${button.closest(frames)?.ariaLabel} ${button.tagName} ${button.className}`;
    for (const button of buttons) looks.set(lookOf(button), [...(looks.get(lookOf(button)) ?? []), button]);
    return buttons.filter((button) => {
      const alike = looks.get(lookOf(button)) ?? [];
      return isTool(button) || alike.length <= 6 || alike.indexOf(button) < 2;
    });
  };
  /** What only ends a dialog or a session leads to no field, and a notice goes by itself. */
  const isEnd = (button: HTMLElement) =>
    /^(Close|Cancel|Log out)$/.test(nameOf(button)) || button.closest('.qz-notices') !== null || button.matches('.is-danger');
  const isUsable = (button: HTMLElement) => !button.matches(':disabled, [aria-disabled=true], .qz-swatch') && !isEnd(button);
  const buttons = () => named(withoutMany(all(pressed).filter((button) => isInReach(button) && isUsable(button))));
  /** What stands beside a password or a code is never kept either. */
  const isExempt = (field: HTMLElement) =>
    field.matches(exempt) || field.closest('form, dialog, [popover]')?.querySelector('[type=password], [autocomplete=one-time-code]');
  const fields = () => named(all(written).filter((each) => !isExempt(each) && !each.parentElement?.closest('[contenteditable=true]')));
  const words = (field: HTMLElement) => ('value' in field ? String(field.value) : field.textContent);
  const quiet = 70;
  const rest = () =>
    new Promise<number>((resolve) => {
      const end = () => {
        changes.disconnect();
        clearTimeout(latest);
        resolve(quiet);
      };
      let timer = setTimeout(end, quiet);
      const latest = setTimeout(end, 1500);
      const changes = new MutationObserver(() => {
        clearTimeout(timer);
        timer = setTimeout(end, quiet);
      });
      changes.observe(document.body, { childList: true, subtree: true });
    });

  globalThis.finder = {
    buttons: () => [...buttons().keys()],
    fields: () => [...fields().keys()],
    isCovered(name) {
      const button = buttons().get(name);
      const covers = [...document.querySelectorAll('dialog[open], :is(.qz-popover, .qz-menu):popover-open')];
      return covers.some((cover) => !button || !cover.contains(button));
    },
    rest,
    press(name) {
      const button = buttons().get(name);
      button?.click();
      // A card opens as a thing on a desk does.
      if (button && !button.matches('button')) button.dispatchEvent(new MouseEvent('dblclick', { bubbles: true, composed: true }));
      return button !== undefined;
    },
    async aim(name) {
      const field = fields().get(name);
      if (!field) return undefined;
      field.scrollIntoView({ block: 'nearest', inline: 'nearest' });
      let box = field.getBoundingClientRect();
      for (let before = new DOMRect(); before.x !== box.x || before.y !== box.y || before.width !== box.width; ) {
        await new Promise(requestAnimationFrame);
        [before, box] = [box, field.getBoundingClientRect()];
      }
      const { x, y, width, height } = box;
      const isTitle =
        (field instanceof HTMLInputElement && !field.closest('dialog, [popover]')) || field.closest('.journey-writing') !== null;
      return { x: x + width / 2, y: y + Math.min(height / 2, 20), isTitle };
    },
    takesKeys(name) {
      let focused = document.activeElement;
      while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
      return focused !== null && fields().get(name)?.contains(focused) === true;
    },
    enter(name) {
      const field = fields().get(name);
      // Also once the drawer has been opened, which a new window does by and by.
      field?.blur();
      field?.focus();
      return field && words(field);
    },
    read: (name) => [fields().get(name) ?? []].flat().map(words)[0],
    beside() {
      const [modal, isFree] = [
        topmost(),
        (hit: Element | null) => hit?.matches('.qz-well *, main') && !hit.closest('button, input, a, .qz-float'),
      ];
      for (let y = innerHeight - 60; y > 60; y -= 40)
        for (let x = 60; x < innerWidth; x += 40) {
          const hit = document.elementFromPoint(x, y);
          const box = modal?.getBoundingClientRect();
          const isOutside = box && (x < box.left || x > box.right || y < box.top || y > box.bottom);
          if (modal ? isOutside : isFree(hit)) return { x, y };
        }
      return { x: 2, y: innerHeight / 2 };
    },
  };
}
