import { z } from 'zod';
import { idleTimer, remainingOf, type TimerCommand, type TimerState, timerAfter, timerCommands } from '#contract/rooms/timer.ts';
import { count, flag, text } from '#contract/shapes.ts';
import { command, type Manager } from '../base/manager.ts';
import type { Service } from '../Service.ts';

/** All that is believed of a window's timer, and only when it starts one. */
const setting = z.object({ title: text, originalTime: count, settings: z.object({ sound: flag, position: text }) });
const timerSync = z.object({ data: z.object({ type: z.enum(timerCommands), timerObj: setting }) });

/** The countdown of a project runs by the service's clock. */
export default {
  tables: { timers: 'CREATE TABLE timers (projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE, state TEXT NOT NULL);' },
  commands: {
    timersync: command('Reviewer', timerSync, (rooms, socket, message) => {
      const { projectId } = socket.data;
      const { type, timerObj } = message.data;
      const now = Date.now();
      const before = type === 'starttimer' ? { ...idleTimer, ...setting.parse(timerObj) } : timerOf(rooms.service, projectId);
      const isEarly = type === 'completetimer' && remainingOf(before, now) > 1;
      const timer = isEarly ? before : timerAfter(type, before, now);
      const told = { ...message, data: { type: timer === before ? commandOf(timer) : type, timerObj: timer }, serviceTime: now };
      if (timer !== before) {
        rooms.service.database.run('INSERT OR REPLACE INTO timers (projectid, state) VALUES (?, ?)', projectId, JSON.stringify(timer));
        rooms.relay(socket, told);
      }
      rooms.answer(socket, told);
      return undefined;
    }),

    /** A window that has come asks for the timer. It hears of one that is over only if it still shows one. */
    timerstate: command('Reviewer', z.object({ isShown: flag }), (rooms, socket, { isShown }) => {
      const now = Date.now();
      const stored = timerOf(rooms.service, socket.data.projectId);
      const timerObj = remainingOf(stored, now) > 0 ? stored : timerAfter('completetimer', stored, now);
      const told = { cmd: 'timersync', data: { type: commandOf(timerObj), timerObj }, serviceTime: now };
      if (timerObj.isRunning || isShown) rooms.answer(socket, told);
      return undefined;
    }),
  },
} satisfies Manager;

function timerOf({ database }: Service, projectId: string): TimerState {
  const row = database.get<{ state: string }>('SELECT state FROM timers WHERE projectid = ?', projectId);
  return row ? JSON.parse(row.state) : idleTimer;
}

/** One that leads to this state, and makes no sound. */
function commandOf({ isRunning, isPaused, isCompleted }: TimerState): TimerCommand {
  if (isRunning) return isPaused ? 'pausetimer' : 'resumetimer';
  return isCompleted ? 'stoptimer' : 'closetimer';
}
