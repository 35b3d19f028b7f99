/*
 * Asks for a title, a duration and the sound in a dialog. What is typed stays as text in one
 * object, and each change redraws the dialog, so the pressed state of the usual times follows the
 * fields. The answer is `undefined` when the user cancels.
 */
import { html } from 'lit';
import { live } from 'lit/directives/live.js';
import { checkBox } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { choosesWhole } from '#common/widgets/fields/choose-whole.ts';
import { alert } from '#common/widgets/questions.ts';
import { clamp } from '#contract/clamp.ts';
import { usualTimes } from './usual-times.ts';

export interface TimerChoice {
  title: string;
  /**
   * The whole duration from both fields, above zero.
   */
  seconds: number;
  sound: boolean;
}

/** Asks for the duration and the title of a countdown. */
export function askForTimer(sound: boolean): Promise<TimerChoice | undefined> {
  const typed = { title: '', minutes: '', seconds: '', sound };
  // Empty or unreadable text counts as 0, and a negative number is raised to 0. Seconds may exceed
  // 59: 1 minute and 90 seconds make 150.
  const whole = (text: string) => clamp(Number.parseInt(text, 10) || 0, 0, 9999);
  const total = () => whole(typed.minutes) * 60 + whole(typed.seconds);

  const body = (dialog: Dialog<TimerChoice>) => {
    const change = (values: Partial<typeof typed>) => {
      Object.assign(typed, values);
      dialog.redraw();
    };
    const write = (name: keyof typeof typed) => (event: Event) => change({ [name]: (event.target as HTMLInputElement).value });
    const number = (label: string, name: 'minutes' | 'seconds') =>
      html`<label class="qz-label qz-grow">
        ${label}<span class="qz-field"><input inputmode="numeric" maxlength="4" placeholder="0" .value=${live(typed[name])} @focus=${choosesWhole} @input=${write(name)} /></span>
      </label>`;
    const take = (minutes: number) => (event: Event) => {
      // Empties the seconds as well, so that the total is exactly the usual time and its button
      // shows as pressed.
      change({ minutes: String(minutes), seconds: '' });
      // Enter starts it now.
      askForTime(event);
    };
    const goOn = (event: KeyboardEvent) => {
      // Enter in the title with no time set leads on to the minutes instead of starting. With a
      // time set, the key is left to the dialog.
      if (event.key !== 'Enter' || total() > 0) return;
      event.preventDefault();
      askForTime(event);
    };
    const preset = (minutes: number) =>
      html`<button aria-pressed=${total() === minutes * 60} @click=${take(minutes)}>${minutes} min</button>`;
    return html`<div class="timer-form">
      <label class="qz-label">Title<span class="qz-field"><input autofocus maxlength="80" placeholder="Timer" @input=${write('title')} @keydown=${goOn} /></span></label>
      <div class="qz-line">${number('Minutes', 'minutes')}${number('Seconds', 'seconds')}</div>
      <div class="qz-seg" role="group" aria-label="Usual times">${usualTimes.map(preset)}</div>
      ${checkBox('Play a sound', { value: typed.sound, write: (sound) => change({ sound }) })}
    </div>`;
  };
  const footer = (dialog: Dialog<TimerChoice>) => {
    // Without a time the dialog stays open behind the message, and what was typed is kept.
    const start = () =>
      total() > 0
        ? dialog.close({ title: typed.title.trim(), seconds: total(), sound: typed.sound })
        : alert('Please set a time for the countdown');
    return html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-main is-large" @click=${start}>Start</button>`;
  };
  return openDialog({ title: 'Start a timer', width: 420, body, footer });
}

/**
 * Finds the first field for numbers, which is the minutes, so the order in the form matters.
 */
const askForTime = ({ target }: Event): void =>
  (target as Element).closest('.timer-form')?.querySelector<HTMLElement>('[inputmode]')?.focus();
