/** The kinds of codes on goods and shelves. Among more of them, a scanner takes one for another. */
export const scannedFormats = ['EANUPC', 'Code128', 'Code39', 'Code93', 'ITF', 'QRCode', 'DataMatrix'] as const

/** The longest text that is looked up or drawn as a code. */
export const longestCode = 100
