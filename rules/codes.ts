/** Code formats used on goods and shelves. With more formats, the scanner would mistake some codes for others. */
export const scannedFormats = ['EANUPC', 'Code128', 'Code39', 'Code93', 'ITF', 'QRCode', 'DataMatrix'] as const

/** The longest text that is looked up or drawn as a code. */
export const longestCode = 100
