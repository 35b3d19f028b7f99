/** The origin of the application's pages. */
export const application = 'http://app.localhost';
