export const maxPrinters = 5

/** The team's cloud printers, from the text in which the team keeps them. */
export const printersOf = ({ ymPrinterId = '' }: { ymPrinterId?: string }) => ymPrinterId.split(',').filter(Boolean)
