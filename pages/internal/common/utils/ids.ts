/** Starts with a letter, so that it is valid as an element id, in selectors and in storage paths. */
export function guidGenerator(): string {
  return `q${crypto.randomUUID()}`;
}

export const smallGuidGenerator = guidGenerator;
