/*
 * Has a described screen made into HTML by `htmlOfScreen`, and sends its title and device along.
 */
import { screen } from '../../../contract/ai/screen.ts';
import { kind } from '../kind.ts';
import { htmlOfScreen } from '../screen-html.ts';

export default kind({
  asked: ['genui'],
  answers: screen,
  reply: (answer) => ({ html: htmlOfScreen(answer), title: answer.title, device: answer.device }),
});
