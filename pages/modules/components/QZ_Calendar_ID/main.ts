/*
 * Starts the calendar page, whose listeners stay as long as it does.
 */
import { CalendarBoard } from './CalendarBoard.ts';

new CalendarBoard().connect();
