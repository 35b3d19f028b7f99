/** Runs in the page: the texts, with their ratio, that reach less than 4.5 to 1 on what lies behind them. */
export function weakTexts(): string[] {
  const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
  // Painting the layers over each other reads any colour syntax and blends as the screen does.
  const paint = (layers: string[]) => {
    canvas.fillStyle = '#fff';
    canvas.fillRect(0, 0, 1, 1);
    for (const layer of layers) {
      canvas.fillStyle = layer;
      canvas.fillRect(0, 0, 1, 1);
    }
    const [red = 0, green = 0, blue = 0] = [...canvas.getImageData(0, 0, 1, 1).data].map((part) => {
      const share = part / 255;
      return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
    });
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  };
  const parentOf = (element: Element) => element.assignedSlot ?? element.parentElement ?? (element.getRootNode() as ShadowRoot).host;
  /** The fill of the outline that a component draws behind its text. */
  const outlineBehind = ({ previousElementSibling: before }: Element) => {
    const style = before && getComputedStyle(before);
    return style?.clipPath.startsWith('path') ? [style.backgroundColor] : [];
  };
  const weak: string[] = [];
  const check = (element: Element, text: string) => {
    const backgrounds: string[] = [];
    for (let outer: Element | undefined = element; outer; outer = parentOf(outer)) {
      const { backgroundColor, opacity } = getComputedStyle(outer);
      // What is switched off may be faint.
      if (Number(opacity) < 1) return;
      backgrounds.unshift(...outlineBehind(outer), backgroundColor);
    }
    const color = getComputedStyle(element).color;
    const [dark = 0, light = 0] = [paint(backgrounds), paint([...backgrounds, color])].sort((a, b) => a - b);
    const ratio = (light + 0.05) / (dark + 0.05);
    if (ratio < 4.5) weak.push(`${text.trim().slice(0, 40)}: ${ratio.toFixed(2)}`);
  };
  const walk = (root: ParentNode) => {
    for (const element of root.querySelectorAll('*')) {
      if (element.shadowRoot) walk(element.shadowRoot);
      if (!element.checkVisibility({ visibilityProperty: true })) continue;
      const texts = [...element.childNodes].filter((node) => node.nodeType === Node.TEXT_NODE).map((node) => node.textContent);
      const text = element.matches('input:not([type=checkbox], [type=radio], [type=range])')
        ? (element as HTMLInputElement).value
        : texts.join('');
      if (text.trim() && !/^(STYLE|SCRIPT|TITLE)$/i.test(element.tagName)) check(element, text);
    }
  };
  walk(document.body);
  return weak;
}
