/** The usual durations of the timer, in minutes. */
export const usualTimes = [1, 3, 5, 10, 15, 30];
