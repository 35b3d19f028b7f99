import { QZ_Global } from '#common/QZ_Global.ts';

/** The subject of the mail with which users set a new password. */
export const newPasswordSubject = 'Set a new Quazel password';

/** Has the service mail a link that sets a password; false when it sent none. */
export async function requestNewPassword(uname: string): Promise<boolean> {
  const response = await fetch(`${QZ_Global.serverURL()}forgotPassword.jsp`, { method: 'POST', body: new URLSearchParams({ uname }) });
  return (await response.text()).trim() === 'success';
}
