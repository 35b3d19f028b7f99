import type { SelectedComponent } from './assistant.ts';

/** What is selected: "a section", "4 notes". What lies on a frame comes after it. */
export function selectionInWords(selected: readonly SelectedComponent[] = []): string {
  const [first, ...others] = selected;
  if (!first) return 'nothing';
  const name = first.componentLabel.toLowerCase();
  if (others.length === 0 || /section|frame|wireframe/i.test(first.componentType)) return `${/^[aeiou]/.test(name) ? 'an' : 'a'} ${name}`;
  return `${selected.length} ${others.every(({ componentLabel }) => componentLabel === first.componentLabel) ? `${name}s` : 'things'}`;
}
