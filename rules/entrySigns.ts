/**
 * Icons in the pictures /lanhe/form_icon/0.png, 1.png and so on, which server/web/pictures.ts draws. Lists use them in
 * turn, so that neighbours look different.
 */
export const entrySigns = [
  'mdiFileDocument',
  'mdiAccount',
  'mdiShape',
  'mdiRuler',
  'mdiPlayCircle',
  'mdiCog',
  'mdiCalendarCheck',
  'mdiWarehouse',
  'mdiWallet',
  'mdiAirplane',
  'mdiCardAccountDetails',
  'mdiTicket',
  'mdiCar',
  'mdiClockOutline',
  'mdiCommentQuestion',
  'mdiClipboardText',
  'mdiTools',
  'mdiTruck',
  'mdiShopping',
  'mdiSchool',
  'mdiStar',
  'mdiPackageVariant',
  'mdiCashMultiple',
  'mdiChartBar',
  'mdiBriefcase',
  'mdiPackageDown',
  'mdiPackageUp',
  'mdiClipboardCheck',
  'mdiCashRegister',
  'mdiClipboardPlus',
  'mdiSwapVertical',
  'mdiTicketConfirmation',
  'mdiStorefront',
  'mdiQrcode',
  'mdiAccountSearch',
  'mdiWaves',
  'mdiAccountTie',
  'mdiHandshake',
  'mdiPhoneMessage',
  'mdiFileChart',
  'mdiMapMarker',
  'mdiTrophy',
  // Seven icons for the forms that teams design, see `formSignAt`.
  'mdiFileDocumentOutline',
  'mdiClipboardTextOutline',
  'mdiNoteTextOutline',
  'mdiFileDocumentMultipleOutline',
  'mdiClipboardListOutline',
  'mdiTextBoxOutline',
  'mdiNotebookOutline',
] as const

/**
 * Returns the icon for the form at this index of a list. There are seven, all of plain documents: other icons could
 * contradict what a team's form is about.
 */
export const formSignAt = (index: number) => entrySigns[42 + (index % 7)]!
