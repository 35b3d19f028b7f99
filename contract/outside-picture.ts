/** Below the address of the service: it answers the picture that lies at the address `u`. */
export const outsidePicturePath = 'files/outside';
