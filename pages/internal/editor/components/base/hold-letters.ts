import { focusedElement, isTextField } from '#common/utils/focus.ts';
import { keepTypedKeys } from '#common/utils/keep-typed-keys.ts';

/** Holds back what is typed while a text is being opened, and gives it to that, with the Enter that ends it. */
export async function holdLetters(first: KeyboardEvent, opening: Promise<unknown>): Promise<void> {
  const endKeeping = keepTypedKeys([first]);
  try {
    await opening;
  } finally {
    await endKeeping(isTextField(focusedElement()));
  }
}
