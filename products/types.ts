/** Description of a product, as plain data for the app and the server. */
export interface Product {
  /** First segment of the product's page and server paths, and the name of its file here. */
  projectId: ProductId
  /** Name of the product, without the brand. */
  projectName: string
  /** Name of the product, with the brand. */
  title: string
  /** Title of the home page until the team's name has loaded; `title` when left out. */
  homeTitle?: string
  /** The product's colour, dark enough for white text on it. */
  color: string
  /** Icon on the picture that WeChat shows with links to the product, from pictogrammers.com/library/mdi. */
  sign: keyof typeof import('@mdi/js')
  /** Short description for people who don't know the product. */
  intro: string
  /**
   * Group in the list of products for which people can create teams. Products without a group aren't in that list: only
   * a company's other software creates their teams.
   */
  group?: ProductGroup
  /** All roles but "管理员"; the last one is for new members. */
  roles: readonly [string, ...string[]]
  /** How an applicant is admitted: with a name and role form, by choosing a role from a sheet, or at once. */
  admission: 'nameForm' | 'roleSheet' | 'direct'
  members?: MemberSettings
  /** Permissions that administrators grant one by one; left out if the product has none. */
  permits?: Permits
  /** Word for goods in this product; "商品" when left out. */
  goodsNoun?: '物品'
  tabs: readonly Tab[]
  /** Colour of the selected tab; that of the main buttons when left out. */
  tabColor?: string
  /** The round button in the middle of the tab bar. */
  centreButton?: CentreButton
  ownPage: OwnPage
  /** Address of the first page to open in a new team, without `projectId`; the home page when left out. */
  startPage?: string
  /** Whether the settings tab has a button that shares an introduction of the product. */
  sharesIntroduction?: boolean
  teamSettings: TeamSettings
  /** Team settings that aren't changed on the team settings page itself, with their values in a new team. */
  otherSettings?: Readonly<Record<string, string | number>>
  /** The guided tour, page by page; when left out, it leads through the pages that every product has. */
  tour?: readonly TourPage[]
}

export type ProductId = string

/** Groups in the list of products, in the order in which people see them. */
export const productGroups = ['客户与销售', '协同办公', '考勤与薪资', '财务', '仓库与巡检'] as const
type ProductGroup = (typeof productGroups)[number]

/** Differences between products on the pages about members. */
interface MemberSettings {
  /** Set if members have groups: whether the group can be chosen when an applicant is admitted, or only afterwards. */
  groups?: 'fromAdmission' | 'afterAdmission'
  /** Whether the roster shows mobile numbers and supervisors. */
  showsSupervisor?: boolean
  /** Title of the form with a member's name; "设置成员名称" when left out. */
  nameTitle?: string
  /** Message after a member was renamed; none when left out. */
  renamed?: string
  /** Lines of text under the choice of a role, when an applicant is admitted. Spaces at their beginning indent them. */
  roleNote?: readonly string[]
  /**
   * Rights of an ordinary member, as the page for changing roles describes them; if left out, roles can't be changed.
   */
  ordinaryMay?: string
  /** Rights of the higher role, as the page for changing roles describes them; "拥有所有数据权限" when left out. */
  seniorMay?: string
  /** Further rows on a member's page, each leading to a page that gets `teamId` and `userId`. */
  rows?: readonly MemberPageRow[]
  /** A link below the list of members. `address` is the path of a page, such as "/office/forum/info?recId=100254". */
  help?: { text: string; address: string }
  /**
   * Whether the member picker has a box "所有人" that returns "all" instead of every member's id. With "untilName", a
   * second tap on the box leaves it ticked, and only a tap on a name unticks it.
   */
  picksEveryone?: boolean | 'untilName'
  /** Whether the member picker is one plain list, without headings for initials. */
  isFlat?: boolean
  /** Whether user/getInfo returns the member's fields at the top level of its reply, too, not only in `obj`. */
  flatReply?: boolean
}

export interface MemberPageRow {
  label: string
  page: string
  /** Members on whose page the row appears. "ordinary" means members with the last role in `roles`. */
  of: 'ordinary' | 'notAdministrator' | 'everyone'
}

interface Permits {
  /** Ids and names of all permissions, grouped by subject. */
  catalogue: Readonly<Record<string, Readonly<Record<string, string>>>>
  /** Actions that also grant reading: with "edit" in this list, "prod_edit" also grants "prod_read". */
  needRead: readonly string[]
  /** Permissions of a new ordinary member. */
  initially: readonly string[]
  /** Whether supervisors need permissions, too; otherwise they may do everything. */
  bindSupervisors?: true
  /** Title of the permission editor; "设置权限" when left out. */
  title?: string
}

/** Page with the signed-in member's own settings. */
interface OwnPage {
  page: 'my/main' | 'mysetting/main'
  /** Title of the page; "设置" when left out. */
  title?: string
  showsExamScore?: boolean
  /** Heading above name and mobile number if members can't change them themselves. */
  fixedDetails?: string
  /** Switch with which the member subscribes to notices. `paths` are server paths below `<projectId>/user/`. */
  choice?: { label: string; note: string; flag: string; paths: { on: string; off: string } }
}

export interface Tab {
  text: string
  /** Name of a Vant icon. */
  icon: string
  /** Page address without `projectId`, with query values if necessary: 'home/main', 'point/main?ifSet=true'. */
  page: string
  /** Whether the tab's page opens above the current one instead of replacing it. */
  push?: boolean
  needs?: Privilege
}

/** Condition for seeing or doing something: being any member, "管理员" or "主管", or having one permission. */
export type Privilege = 'member' | 'supervisor' | { permit: string }

/** Button in the middle of the tab bar. It opens a page, or a sheet of choices. */
type CentreButton = { color: string; needs?: Privilege } & (
  { page: string } | { choices: readonly CentreButtonChoice[] }
)

export interface CentreButtonChoice {
  /** Label; may contain a field of the team record: "新增{cusLabel}". */
  text: string
  page: string
  /** If there is a message for the value of this field of the team record, shows it instead of opening the page. */
  unless?: { field: string; messages: Readonly<Record<string, string>> }
}

/**
 * Additions of a product to the team settings page. Fields with rows are named after the place where the rows appear.
 */
interface TeamSettings {
  /** Description of the team settings page, shown on the settings tab; "邀请成员加入,团队成员设置等" when left out. */
  note?: string
  /** Rows of the team settings page between "待审批成员" and "邀请好友加入". */
  besideApplicants?: readonly SettingRow[]
  beforeBackup?: readonly SettingGroup[]
  afterBackup?: readonly SettingGroup[]
  /** The second question before a team is dissolved; without it one question is enough. */
  secondDissolveQuestion?: string
}

export interface SettingGroup {
  rows: readonly SettingRow[]
  /** Text of the guided tour about this group. */
  tour?: string
}

export type SettingRow = SwitchRow | LinkRow | ChoiceRow | NumberRow | PrinterRow

interface RowBase {
  label: string
  note?: string
  /** Text of the guided tour about this row. */
  tour?: string
  /** Shows the row only to the administrator; to everybody when left out. */
  for?: 'administrator'
}

/** A yes-no setting, shown as a switch on the team settings page. `flag` is its key in the team's settings. */
export interface SwitchRow extends RowBase {
  kind: 'switch'
  flag: string
  turnedBy: 'administrator' | 'everyone'
  /** Texts for "on" and "off", shown to members who may not change the setting; when left out, they see the switch. */
  othersRead?: readonly [on: string, off: string]
  /** Server paths below `<projectId>/team/`: one each for on and off, or one that takes the new value in `field`. */
  paths: { on: string; off: string } | { update: string; field: string }
  /** Message while saving; "开启中..." or "关闭中..." when left out. */
  busyText?: string
  /** Switch that must be on first, with the message if it is off. Turning it off turns this one off, too. */
  needs?: { flag: string; message: string }
  /** Value in a new team; "N" when left out. */
  initially?: 'Y'
  /** Set if the server sends notices while the switch is on: without a gateway for notices, it can't be turned on. */
  notifies?: true
}

/** A row of the team settings page that opens another page. `page` is its address without `projectId`. */
export interface LinkRow extends RowBase {
  kind: 'link'
  page: string
  /** Shows the arrow and `action` only to the administrator. Everybody who sees the row can still open the page. */
  arrowFor?: 'administrator'
  /** Word beside the row's arrow, such as "设置". */
  action?: string
  /** Field of the team record whose value is shown at the right. `words` has the text to show for each value. */
  value?: { field: string; words?: Readonly<Record<string, string>> }
  /** Lines below the label: a text, then the value of a field of the team record. */
  lines?: readonly SettingLine[]
  /** Texts that `lines` show instead of certain values: `{ 无: '自由打卡' }`. */
  lineWords?: Readonly<Record<string, string>>
}

interface SettingLine {
  text: string
  field: string
  /** Shows the line only if this field is filled (`onlyWith`) or empty (`onlyWithout`). */
  onlyWith?: string
  onlyWithout?: string
}

/** A setting whose value is a number that the administrator chooses from a sheet. */
export interface ChoiceRow extends RowBase {
  kind: 'choice'
  field: string
  /** Server path below `<projectId>/team/`, and the value's name in the request. */
  paths: { update: string; field: string }
  choices: readonly { name: string; value: number }[]
  initially: number
}

/** A setting whose value the administrator types into a small dialog: a whole number of zero or more. */
export interface NumberRow extends RowBase {
  kind: 'number'
  field: string
  paths: { update: string; field: string }
  unit: string
  /** Text shown instead of 0, such as "不限". In a new team, the setting is 0. */
  zeroReads: string
  inputLabel: string
  hint: string
  placeholder: string
}

/** The row of the team settings page that leads to the team's cloud printers. */
interface PrinterRow {
  kind: 'printer'
}

/** A page of the app that the guided tour visits, with the texts that it shows there. */
export interface TourPage {
  page: string
  /**
   * Message of the guided tour before it opens its next page; may contain a field of the team record. The last page has
   * none.
   */
  leadsOn?: string
  /** Whether the tour opens its next page above this one instead of replacing it. */
  push?: boolean
  /** Texts of the guided tour about elements that every product's page has. Elements without a text are skipped. */
  says?: { members?: string; applicants?: string; firstMember?: string }
}
