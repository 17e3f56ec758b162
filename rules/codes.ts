/** Code formats used on goods and shelves. With more formats, the scanner would mistake some codes for others. */
export const scannedFormats = ['EANUPC', 'Code128', 'Code39', 'Code93', 'ITF', 'QRCode', 'DataMatrix'] as const

/** Maximum length of a code's text, whether it is scanned, typed or drawn as a barcode. */
export const maxCodeLength = 100
