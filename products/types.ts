/** What makes a product itself, as plain data that the app and the server both read. */
export interface Product {
  /** First segment of the product's page and server paths, and the name of its file here. */
  projectId: ProjectId
  /** Display name without the brand word. */
  projectName: string
  /** Full title, with the brand word. */
  title: string
  /** Title of the home page until the team's name is known, when it isn't `title`. */
  homeTitle?: string
  /** Dark enough for white text. */
  color: string
  /** Drawn on the product's share cards; one of pictogrammers.com/library/mdi. */
  sign: keyof typeof import('@mdi/js')
  /** One sentence for people who don't know the product. */
  intro: string
  /** Where people look for it; none for teams that come from a company's other programs and aren't created here. */
  group?: ProductGroup
  /** Roles beside "管理员", the one for new members last. */
  roles: readonly [string, ...string[]]
  /** How an applicant is admitted: with a name and role form, by choosing a role from a sheet, or at once. */
  admission: 'nameForm' | 'roleSheet' | 'direct'
  members?: Members
  /** Rights that are granted one by one, where the product has them. */
  permits?: Permits
  /** What people here call their goods; "商品" when left out. */
  goodsNoun?: '物品'
  tabs: readonly Tab[]
  /** Colour of the tab on screen; the main action's when left out. */
  tabColor?: string
  /** The round button in the middle of the tab bar. */
  centreButton?: CentreButton
  ownPage: OwnPage
  /** The page below the product on which a new team starts, when it isn't the product's home. */
  startPage?: string
  /** Whether the settings tab can be shared as an introduction of the product. */
  sharesIntroduction?: boolean
  teamSettings: TeamSettings
  /** Team settings that have no switch or choice in `teamSettings`, with their values in a new team. */
  otherSettings?: Readonly<Record<string, string | number>>
  /** The guided tour, page by page; without one it leads through the pages that every product has. */
  tour?: readonly TourPage[]
}

export type ProjectId = string

/** In the order in which people see them. */
export const productGroups = ['客户与销售', '协同办公', '考勤与薪资', '财务', '仓库与巡检'] as const
export type ProductGroup = (typeof productGroups)[number]

/** What differs on the pages about members. */
export interface Members {
  /** Whether members are filed in groups, and where one chooses the group: on admission too, or only afterwards. */
  groups?: 'fromAdmission' | 'afterAdmission'
  /** Whether the roster shows mobile numbers and supervisors. */
  showsSupervisor?: boolean
  /** Title of the form with a member's name; "设置成员名称" when left out. */
  nameTitle?: string
  /** Said after a member was renamed; nothing when left out. */
  renamed?: string
  /** Lines under the choice of a role on admission, with their spaces. */
  roleNote?: readonly string[]
  /** What an ordinary member may do, on the card that changes roles; there is no such card without it. */
  ordinaryMay?: string
  /** The same for the role above it; "拥有所有数据权限" when left out. */
  seniorMay?: string
  /** Further rows on a member's page, each leading to a page that gets `teamId` and `userId`. */
  rows?: readonly MemberRow[]
  /** A link under the roster, with its full address. */
  help?: { text: string; address: string }
  /** Whether the member picker's box for all reads "所有人" and hands back "all" instead of every member. */
  picksEveryone?: boolean
  /** Whether the member picker is one plain list, without letters. */
  isFlat?: boolean
  /** Whether the reply of user/getInfo holds the member's fields beside its state instead of in `obj`. */
  flatReply?: boolean
}

export interface MemberRow {
  label: string
  page: string
  /** Whose page has the row: members with the last of `roles`, everyone but the administrator, or everyone. */
  of: 'ordinary' | 'notAdministrator' | 'everyone'
}

export interface Permits {
  /** By the name of what they are about: each permission's id and its name. */
  catalogue: Readonly<Record<string, Readonly<Record<string, string>>>>
  /** Actions that bring the right to read along: "edit" brings "prod_read" to "prod_edit". */
  needRead: readonly string[]
  /** What a new ordinary member may do. */
  initially: readonly string[]
  /** Whether they bind supervisors as well; elsewhere supervisors may do everything. */
  bindSupervisors?: true
  /** Title of the page that edits them; "设置权限" when left out. */
  title?: string
}

/** The page of the signed-in member. */
export interface OwnPage {
  page: 'my/main' | 'mysetting/main'
  /** "设置" when left out. */
  title?: string
  showsExamScore?: boolean
  /** Heading over the name and mobile number, where the member sees both but asks others to change them. */
  fixedDetails?: string
  /** A yes-no choice of the member, with its server paths below `<projectId>/user/`. */
  choice?: { label: string; note: string; flag: string; paths: { on: string; off: string } }
}

export interface Tab {
  text: string
  /** Name of a Vant icon. */
  icon: string
  /** Page below the product, with further query values if need be: 'home/main', 'point/main?ifSet=true'. */
  page: string
  /** Opens on top of the page on screen instead of in its place. */
  push?: boolean
  needs?: Privilege
}

/** Who sees or does something: every member, "管理员" and "主管", or the holders of one permission. */
export type Privilege = 'member' | 'supervisor' | { permit: string }

/** Leads to one page, or opens a sheet of choices. */
export type CentreButton = { color: string; needs?: Privilege } & (
  { page: string } | { choices: readonly CentreChoice[] }
)

export interface CentreChoice {
  /** May hold a field of the team record: "新增{cusLabel}". */
  text: string
  page: string
  /** While this field of the team record is filled, the message shows instead of the page. */
  unless?: { field: string; message: string }
}

/** The product's own rows on the team settings page, by their place among the rows that all products have. */
export interface TeamSettings {
  /** What the settings tab says of them; "邀请成员加入,团队成员设置等" when left out. */
  note?: string
  /** Between the applicants and the invitation. */
  besideApplicants?: readonly SettingRow[]
  beforeBackup?: readonly SettingGroup[]
  afterBackup?: readonly SettingGroup[]
  /** The second question before a team is dissolved; without it one question is enough. */
  dissolveAgain?: string
}

export interface SettingGroup {
  rows: readonly SettingRow[]
  /** What the guided tour says of the whole group. */
  tour?: string
}

export type SettingRow = SwitchRow | LinkRow | ChoiceRow | NumberRow | PrinterRow

interface RowBase {
  label: string
  note?: string
  /** What the guided tour says of the row. */
  tour?: string
  /** Who sees the row; everyone, when left out. */
  for?: 'administrator'
}

/** A yes-no setting, kept in the team record under `flag`. */
export interface SwitchRow extends RowBase {
  kind: 'switch'
  flag: string
  turnedBy: 'administrator' | 'everyone'
  /** What those who may not turn it read in its place, for on and for off; without it they see the switch. */
  othersRead?: readonly [on: string, off: string]
  /** Server paths below `<projectId>/team/`: two of them, or one that takes the new value in `field`. */
  paths: { on: string; off: string } | { update: string; field: string }
  /** "开启中..." and "关闭中..." when left out. */
  busyText?: string
  /** A switch that must be on before this one, and what is said otherwise. Turning that one off turns this one off. */
  needs?: { flag: string; message: string }
  /** Value in a new team; "N" when left out. */
  initially?: 'Y'
}

/** A row that leads to a page below the product. */
export interface LinkRow extends RowBase {
  kind: 'link'
  page: string
  /** Who sees the arrow and the word beside it; the page itself opens for everyone who sees the row. */
  arrowFor?: 'administrator'
  /** The word beside the arrow. */
  action?: string
  /** The field of the team record that shows at the right, as it is or in words. */
  value?: { field: string; words?: Readonly<Record<string, string>> }
  /** Lines below the label, each a text and a field of the team record. */
  lines?: readonly SettingLine[]
  /** How values read in the lines, where they don't show as they are. */
  lineWords?: Readonly<Record<string, string>>
}

export interface SettingLine {
  text: string
  field: string
  /** The line shows only while this field is filled, or only while it is empty. */
  onlyWith?: string
  onlyWithout?: string
}

/** A number chosen from a sheet by the administrator. */
export interface ChoiceRow extends RowBase {
  kind: 'choice'
  field: string
  /** Server path below `<projectId>/team/`, and the value's name in the request. */
  paths: { update: string; field: string }
  choices: readonly { name: string; value: number }[]
  initially: number
}

/** A whole number of zero or more, typed into a small dialog by the administrator. */
export interface NumberRow extends RowBase {
  kind: 'number'
  field: string
  paths: { update: string; field: string }
  unit: string
  /** What the row says for zero, the value in a new team. */
  zeroReads: string
  inputLabel: string
  hint: string
  placeholder: string
}

/** The team's cloud printers. */
export interface PrinterRow {
  kind: 'printer'
}

export interface TourPage {
  page: string
  /** Said before the next page opens; may hold a field of the team record. The last page has none and ends the tour. */
  leadsOn?: string
  /** The next page opens on top of this one instead of in its place. */
  push?: boolean
  /** What the tour says of rows that every product has, where the product has words for them. */
  says?: { members?: string; applicants?: string; firstMember?: string }
}
