/** The folder in which a system keeps what programs store for one person. */
export function usualProfile(system: string, env: Readonly<Record<string, string | undefined>>, home: string): string {
  if (system === 'win32') return `${env.APPDATA || `${home}\\AppData\\Roaming`}\\Quazel`;
  if (system === 'darwin') return `${home}/Library/Application Support/Quazel`;
  return `${home}/.local/share/quazel`;
}
