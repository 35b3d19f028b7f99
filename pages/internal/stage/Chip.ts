import './Chip.css';
import type { ScreenPoint } from './run-gesture.ts';

/** A chip beside the pointer that says what a gesture has come to, such as a place, or what it is for. */
export class Chip {
  private readonly element = Object.assign(document.createElement('span'), { className: 'qz-measure stage-chip' });

  show(text: string, { clientX, clientY }: ScreenPoint): void {
    const { element } = this;
    if (element.textContent !== text) element.textContent = text;
    element.style.transform = `translate(${clientX + 14}px, ${clientY + 18}px)`;
    if (!element.isConnected) document.body.append(element);
  }

  hide(): void {
    this.element.remove();
  }
}
