/** The path, below the address of the service, that answers the picture or the PDF at the address `u`. */
export const outsidePicturePath = 'files/outside';
