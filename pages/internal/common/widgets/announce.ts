import { floatingParent } from './dialog.ts';

let region: HTMLElement | undefined;

/** Announces to a screen reader what others see. */
export function announce(text: string): void {
  if (!region) {
    region = document.createElement('div');
    region.className = 'qz-unseen';
    region.role = 'status';
  }
  const parent = floatingParent();
  if (region.parentElement !== parent) parent.append(region);
  region.textContent = text;
}
