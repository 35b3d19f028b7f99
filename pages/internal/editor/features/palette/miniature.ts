import type { Placeable } from '../../canvas/input/start-placing.ts';
import { boxAround } from '../../model/box-around.ts';

/** New components as they will look on the page, in an element of at most this size. */
export function miniature({ components }: Placeable, width: number, height: number): HTMLElement {
  const box = boxAround(components);
  const scale = Math.min(1, width / box.width, height / box.height);
  const element = Object.assign(document.createElement('div'), { className: 'palette-miniature' });
  element.dataset.theme = 'light';
  Object.assign(element.style, { width: `${box.width * scale}px`, height: `${box.height * scale}px` });
  const content = document.createElement('div');
  content.style.transform = `scale(${scale}) translate(${-box.x}px, ${-box.y}px)`;
  content.append(...components.map((component) => component.element));
  element.append(content);
  return element;
}

/** An element that `fill` gives its content once it comes near to what the user sees. */
export function whenSeen(fill: () => Promise<Element | null>): HTMLElement {
  const element = document.createElement('div');
  const observer = new IntersectionObserver(
    async ([entry]) => {
      if (!entry?.isIntersecting) return;
      observer.disconnect();
      element.append((await fill()) ?? '');
    },
    { rootMargin: '100px' },
  );
  observer.observe(element);
  return element;
}
