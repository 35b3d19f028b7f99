import { focusedElement, isTextField } from '#common/utils/focus.ts';
import { keepKeys } from '#common/utils/keep-keys.ts';

/** Holds back what is typed while a text is being opened, and gives it to that, with the Enter that ends it. */
export async function holdLetters(first: KeyboardEvent, opening: Promise<unknown>): Promise<void> {
  const endKeeping = keepKeys(first);
  try {
    await opening;
  } finally {
    await endKeeping(isTextField(focusedElement()));
  }
}
