/** Formats of barcodes and QR codes on goods and shelves. With more formats, the scanner would misread some codes. */
export const scannedFormats = ['EANUPC', 'Code128', 'Code39', 'Code93', 'ITF', 'QRCode', 'DataMatrix'] as const

/** Maximum length of a code's text, whether it is scanned, typed or drawn as a barcode. */
export const maxCodeLength = 100
