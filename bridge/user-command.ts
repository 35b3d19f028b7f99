import { type ChildProcess, type ChildProcessWithoutNullStreams, type SpawnOptionsWithoutStdio, spawn } from 'node:child_process';

const isWindows = process.platform === 'win32';

/** Starts a command of the user's own, which only their shell reads. */
export function startCommand(command: string, options: SpawnOptionsWithoutStdio): ChildProcessWithoutNullStreams {
  // Elsewhere it leads a group of processes; on Windows that would open a console.
  return spawn(command, { ...options, shell: true, detached: !isWindows, windowsHide: true });
}

/** Ends a command of the user, with all processes that it has started. */
export function endCommand({ pid, exitCode, signalCode }: ChildProcess): void {
  if (!pid || exitCode !== null || signalCode !== null) return;
  if (isWindows)
    return void spawn('taskkill', ['/PID', String(pid), '/T', '/F'], { stdio: 'ignore', windowsHide: true }).on('error', console.error);
  try {
    process.kill(-pid);
  } catch {
    // The process has just ended by itself.
  }
}
