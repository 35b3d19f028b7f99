/*
 * Runs the countdown and draws its card. What the user does goes through `control`, what others do
 * through `receive`, and both end in `take`, which replaces the state, sets the ticking anew and
 * draws. `tick` works out the remaining time from the clock at each turn instead of counting
 * turns, so a late interval costs no accuracy. At zero each window ends its own countdown, but
 * only the one holding `isKeeper` sends that end to the others.
 */
import './timer.css';
import { html, render } from 'lit';
import { classMap } from 'lit/directives/class-map.js';
import { icon } from '#common/icons.ts';
import { counted } from '#common/utils/amounts.ts';
import { announce } from '#common/widgets/announce.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { dragFloating } from '#common/widgets/drag-floating.ts';
import { notice } from '#common/widgets/notice.ts';
import { confirm } from '#common/widgets/questions.ts';
import { idleTimer, remainingOf, type TimerCommand, type TimerState, type TimerSync, timerAfter } from '#contract/rooms/timer.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { askForTimer } from './timer-dialog.ts';
import { playSound } from './tones.ts';

/** The countdown of a board, and the card that shows it. The service keeps the time at which it began; the window counts from there. */
export class TimerController {
  /**
   * Replaced as a whole and not changed in place, because it begins as the shared `idleTimer`.
   */
  timerObj = idleTimer;
  readonly element = Object.assign(document.createElement('div'), {
    id: 'qzTimerWidget',
    className: 'timer',
    role: 'group',
    ariaLabel: 'Timer',
  });
  private isMinimized = false;
  /** This window has set it running, and is the one to announce its end. */
  private isKeeper = false;
  /** The timer has run out, and was not stopped. */
  private isDone = false;
  /**
   * The time in milliseconds until which the card shows the warning. A later tick draws it
   * without.
   */
  private warnsUntil = 0;
  private interval = 0;
  private tabAlert: AbortController | undefined;

  constructor(editor: EditorController) {
    editor.lifetime.addEventListener('abort', () => clearInterval(this.interval));
    this.element.addEventListener('pointerdown', (press) => this.drag(press));
    this.draw();
  }

  get widgetShow(): boolean {
    // A paused timer still counts as running. A completed one keeps its card, which then offers
    // Restart and Close.
    return this.timerObj.isRunning || this.timerObj.isCompleted;
  }

  async openTimer(): Promise<void> {
    if (this.widgetShow && !(await confirm('A timer is already active. Start a new one?', { action: 'New timer' }))) return;
    // Read after the question, as another member may have changed the timer while it stood open.
    // The other settings carry over; only the sound is chosen anew.
    const { settings } = this.timerObj;
    const chosen = await askForTimer(settings.sound);
    if (chosen)
      this.control('starttimer', {
        ...idleTimer,
        title: chosen.title,
        originalTime: chosen.seconds,
        settings: { ...settings, sound: chosen.sound },
      });
  }

  /** Starts at once, with the title and the sound of the last timer. */
  quickStart(minutes: number): void {
    const { title, settings } = this.timerObj;
    this.control('starttimer', { ...idleTimer, title, originalTime: minutes * 60, settings });
  }

  /** What the user does with the timer, for all. */
  control(type: TimerCommand, from = this.timerObj): void {
    // `from` is the timer that the command works on: the current one for pausing or stopping, a
    // fresh one for a start.
    const timerObj = timerAfter(type, from, Date.now());
    // Whoever gave the last command sends the end as well. `receive` takes this role away when
    // another member acts.
    this.isKeeper = true;
    this.take(type, timerObj);
    // Sent after the own window has changed, so the user waits for no answer. Without a connection
    // the timer runs here alone.
    qz_main.rtc?.timerSync({ type, timerObj });
  }

  /** No other machine's time of day is believed: the service says what its clock shows, and anything else has happened just now. */
  receive({ data: { type, timerObj }, serviceTime, sessionID }: TimerSync & { sessionID?: string }): void {
    // The difference of two readings of the service's clock is the time gone by, and it is taken
    // from the local clock. With a start at 1000 and a service time of 6000, the timer began 5
    // seconds ago, so 30 seconds show as 25.
    const startTime = Date.now() - (serviceTime === undefined ? 0 : serviceTime - timerObj.startTime);
    if (sessionID) this.isKeeper = false;
    // `idleTimer` fills in the fields that the message leaves out.
    this.take(type, { ...idleTimer, ...timerObj, startTime });
  }

  draw(): void {
    const { timerObj, element, isMinimized } = this;
    const { title, isRunning, remainingTime, totalTime, settings } = timerObj;
    element.hidden = !this.widgetShow;
    element.dataset.position = settings.position;
    const looks = classMap({
      'timer-card': true,
      'is-minimized': isMinimized,
      qzTimerDone: this.isDone,
      qzTimerWarning: Date.now() < this.warnsUntil,
      qzTimerUrgent: isRunning && remainingTime <= 10,
    });
    const resize = () => {
      this.isMinimized = !isMinimized;
      this.draw();
    };
    const time = html`<span class="timer-time qz-grow" role="timer">${formatTime(remainingTime)}</span>`;
    const chip = () => html`<div class="qz-line">${icon('alarm')}${time}${toolButton('Enlarge timer', 'arrows-maximize', resize)}</div>`;
    const card = () =>
      html`<div class="qz-line">
          <b class="qz-clip qz-grow" title=${title || 'Timer'}>${title || 'Timer'}</b>${toolButton('Minimise timer', 'minus', resize)}
        </div>
        <div class="qz-line">${time}${this.buttons()}</div>`;
    // The bar shrinks with the share that is left: 30 of 90 seconds give a third. A total of 0 is
    // replaced by 1, as 0 / 0 would give no valid scale.
    render(
      html`<div class=${looks}>${isMinimized ? chip() : card()}<i style="scale: ${remainingTime / (totalTime || 1)} 1"></i></div>`,
      element,
    );
  }

  private buttons(): unknown {
    const { isRunning, isPaused } = this.timerObj;
    const run = (type: TimerCommand) => () => this.control(type);
    if (!isRunning) return [toolButton('Restart', 'refresh', run('restarttimer')), toolButton('Close timer', 'x', run('closetimer'))];
    return [
      isPaused ? toolButton('Resume', 'player-play', run('resumetimer')) : toolButton('Pause', 'player-pause', run('pausetimer')),
      toolButton('Stop', 'player-stop', run('stoptimer')),
    ];
  }

  private take(type: TimerCommand, timer: TimerState): void {
    // Must be read before `timerObj` is replaced. It holds only when the timer was still running
    // here, so a second `completetimer`, after the window's own end, brings no second chime.
    const hasRunOut = type === 'completetimer' && this.timerObj.isRunning;
    // A window that shows no timer ignores one that is already over, so a late end can't bring
    // back a closed card.
    if (!this.widgetShow && timer.isCompleted) return;
    this.timerObj = { ...timer, remainingTime: remainingOf(timer, Date.now()) };
    // Stopping also completes the timer but is no running out, so it stays silent. A repeated end
    // keeps the mark that the first one set.
    this.isDone = timer.isCompleted && (hasRunOut || this.isDone);
    const news = told[type];
    if (news) announce(`Timer ${news}, ${inWords(this.timerObj.remainingTime)} left`);
    if (type === 'starttimer' || type === 'restarttimer') this.isMinimized = false;
    if (!timer.isRunning) this.warnsUntil = 0;
    if (!this.isDone) this.tabAlert?.abort();
    // Cleared in every case before a new one is set, so two intervals never run side by side.
    // Paused and finished timers get none.
    clearInterval(this.interval);
    if (timer.isRunning && !timer.isPaused) this.interval = window.setInterval(() => this.tick(), 200);
    if (hasRunOut) this.tellEnd();
    this.draw();
  }

  private tick(): void {
    const { timerObj } = this;
    const remainingTime = remainingOf(timerObj, Date.now());
    if (remainingTime === 0) {
      if (this.isKeeper) this.control('completetimer');
      else this.take('completetimer', timerAfter('completetimer', timerObj, Date.now()));
      return;
    }
    // True for the single tick that crosses the minute, as the remaining time of the last tick is
    // stored below. A timer set to 60 seconds or less never starts above it and so gives no
    // warning.
    if (timerObj.remainingTime > 60 && remainingTime <= 60) {
      this.warnsUntil = Date.now() + 2000;
      announce(`${inWords(remainingTime)} left`);
      if (timerObj.settings.sound) playSound(true);
    }
    this.timerObj = { ...timerObj, remainingTime };
    this.draw();
  }

  private tellEnd(): void {
    const { title, settings } = this.timerObj;
    notice(title ? `Time's up: ${title}` : "Time's up!", { icon: 'alarm', time: 6000 });
    if (settings.sound) playSound(false);
    if (!document.hasFocus()) this.startTabAlert();
  }

  private startTabAlert(): void {
    // Ends an earlier alert first, which restores the title. Otherwise the flashing text could be
    // read below as the title to go back to.
    this.tabAlert?.abort();
    const alert = new AbortController();
    const { title } = document;
    const flash = setInterval(() => {
      document.title = document.title === timeIsUp ? title : timeIsUp;
    }, 1000);
    addEventListener('focus', () => alert.abort(), { signal: alert.signal });
    // Runs when the window gets focus, or when `take` finds that the timer is no longer done. The
    // signal removes the focus listener too.
    alert.signal.addEventListener('abort', () => {
      clearInterval(flash);
      document.title = title;
    });
    this.tabAlert = alert;
  }

  /** Moves the card. Its right edge is what is stored, so that it stays in place when the card changes its size. */
  private drag(press: PointerEvent): void {
    const { element } = this;
    // The buttons on the card need their clicks, so a press on one doesn't move it.
    if ((press.target as Element).closest('button')) return;
    dragFloating(press, element, ({ x, y }) => {
      element.classList.add('is-moved');
      element.style.setProperty('--right-edge', `${x + element.offsetWidth}px`);
      element.style.setProperty('--top', `${y}px`);
    });
  }
}

const timeIsUp = "⏰ Time's up!";

/** What a screen reader says, whoever has done it. The end has a notice. */
const told: Partial<Record<TimerCommand, string>> = {
  starttimer: 'started',
  restarttimer: 'started again',
  pausetimer: 'paused',
  resumetimer: 'goes on',
};

/**
 * 90 gives "1 minute 30 seconds" and 60 only "1 minute", as a part of zero is left out. Zero
 * itself gives an empty text.
 */
const inWords = (seconds: number) =>
  [seconds >= 60 && counted(Math.floor(seconds / 60), 'minute'), seconds % 60 > 0 && counted(seconds % 60, 'second')]
    .filter(Boolean)
    .join(' ');

/** "04:12", or "1:04:12". */
function formatTime(seconds: number): string {
  // For 3852 seconds the 64 minutes become 4 after the remainder, and the hour goes in front
  // without padding: "1:04:12".
  const parts = [Math.floor(seconds / 60) % 60, seconds % 60].map((part) => String(part).padStart(2, '0'));
  return (seconds >= 3600 ? [Math.floor(seconds / 3600), ...parts] : parts).join(':');
}

declare global {
  interface QZ_Main {
    timerController?: TimerController;
  }
}
