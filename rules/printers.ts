export const maxPrinters = 5

/** Ids of the team's cloud printers. */
export const printersOf = ({ ymPrinterId = '' }: { ymPrinterId?: string }) => ymPrinterId.split(',').filter(Boolean)
