export const maxPrinters = 5

/** Ids of the team's cloud printers. */
export const printerIdsOf = ({ ymPrinterId = '' }: { ymPrinterId?: string }) => ymPrinterId.split(',').filter(Boolean)
