import { bare } from './names'
import type { FilledCell } from './sheetCells'

/** Texts in pay sheets that name somebody else than the person in the row. */
const otherPeople =
  '负责|主管|领导|经理|主任|[组班店]长|联系|介绍|推荐|担保|代领|领取|审核|制表|雇主|客户|家长|学[员生]|徒弟|股东'
const otherMonths = '[上下次]个?[月期]|已[实领到]|累计'
const partsOfPay = '奖|提成|绩效|考核|补[贴助]|津贴'
const money = '总?(工资|薪|课?酬|劳务费|金额|[数额款钱计]($|[^\\p{Script=Han}]))|[合小]计'

/**
 * The words by which pay sheets are read. If the office is asked about a common title, its word may be missing here: new
 * words for the net pay belong in `net`, or in `netIfLast` if they may also mean the gross pay. Texts are matched without
 * their blanks. A remark may follow, as in "*姓名（必填）".
 */
export const patterns = {
  /** Titles above the names of a table's people. The first pattern that matches wins: in "员工 | 姓名", this is 姓名. */
  sureNames: [/^\*?(员工|职工)?(姓名|名字|名称)(\(\D*\))?[*:]?$/, /^\*?员工(\(\D*\))?[*:]?$/],
  names: new RegExp(`^(?!.*(${otherPeople})).*姓名|^\\*?户名|^(employee|full|staff)?name`, 'i'),
  /** Titles above words that are no names, or name somebody else than the person in the row. */
  noNames: new RegExp(`${otherPeople}|岗|职[务位称级]|工种|工序|部门|班|组$|项目|备注|签|日期`),
  /** "本月实发工资", but neither "上月实发", "绩效 · 实发" nor "实发课时". */
  net: new RegExp(
    `^((?!${otherMonths}|${partsOfPay}).)*?(实[发领拿]|实付(?=工资)|实际发放?|净发|到手)($|[^\\p{Script=Han}]|${money})` +
      '|^net(pay|salary|wages?)|take-?home',
    'iu',
  ),
  /** Titles that mean the net pay only if no other amounts follow. */
  netIfLast: new RegExp(
    '^(工钱|工资|应[付领].*)$|净额|净工资|税后工资|发放金额|实际工资|打款' +
      `|^(?!.*(${otherMonths}|奖|提成|[天件次节量]|时$)).*实[发领拿]`,
  ),
  /** Like `netIfLast`, but customers' payments may have these titles, too. */
  netOrCustomers: /^(?!.*累计).*(实付(?!工资)|实得(?!.*分))/,
  /** Titles of pay that never occur in remarks about a person, unlike "工资未到手". */
  payBesideNames: /^(实[发领拿付得]|应[发付领]|到手)(工资|薪资|金额|数|额)?(\(|$)/,
  money: /^(?!.*(停薪|假)).*(工资|薪|钱|酬|金额|合计|价|费|奖|提成|付)/,
  /** Titles above numbers of days, hours or pieces: "出勤", "8801", "5.1". */
  quantity: /^[\d./]+|[天日周]|[工小课]时|数|出勤|班次|工$/,
  /** Titles of the last amount in a list of helpers, such as substitute teachers. Customers and pupils pay themselves. */
  helpersPay:
    /^(?!.*(学费|消费|充值|分红|股|[欠借押罚扣交缴收])).*([合小总共]计|总额|一共|金额|课金|钱|费|酬|劳务|工资|薪|结[算账]|补[贴助]|应[发得]|付|给)/,
  /** Titles in lists of wages, unlike those of insurance. */
  wages: /底薪|应发|提成|加班|日薪|时薪|工价|课时/,
  /** Titles of what somebody has sold, which isn't their pay. */
  sales: /销售|营业|业绩|回款/,
  /** Amounts that the company pays to others, unlike "还公司借款". */
  costs: /^(?!.*借).*(公司|单位|企业|雇主|成本|残保金)/,
  /** Amounts into which the net pay is split: "现金", "打卡金额", "15日发放". Unlike these, "现金奖励" adds to it. */
  waysToPay:
    /^(其中:?)?(工资卡|现金|转账|微信|支付宝|银行|打卡|对公|对私|个人)(卡|转账|代发|发放|实发|工资|金额|部分|[数额])*(\(|$)|^(\d+[日号]|第.次)(已?发|发放)/,
  /** Amounts that are subtracted from the pay, and expenses that are added to it. */
  corrections:
    /[扣借欠罚税押]|支(?!付)|社保|保险|养老|医疗|失业|公积金|伙食(?!补)|[餐饭](?!补)|水电|房租|住宿|迟到|缺勤|(^|[^暑寒])假|报销/,
  /** Titles of amounts for certain months: "11月工资", "累计工资". */
  months: /[\d上下]月|累计/,
  /** The net pay of another month: "上月实发". */
  earlierPay: /[上下次]个?[月期]实/,
  /** Amounts that people get besides the net pay: "实发奖金". */
  furtherPay: new RegExp(`^(?!.*(${otherMonths})).*实[发领]`),
  /** Titles above figures that are no amounts, unlike "15号借支" and "10月份已付". */
  noAmounts: /(^|\D)(号|月份)|日期|电话|手机|备注|^(no\b|序$|#)/i,
  /** Titles above numbers that tell what somebody has made, and when. Unlike these, 序号 numbers the people. */
  work: /[款货型单批车]号|日期/,
  /** Titles of tables that have sums instead of people. */
  headcount: /^(员工|在岗)?人数/,
  /** Words in rows that add up others. */
  total: /[合小总共]计|汇总|总共/,
  /** Titles of totals without 合计: "总额", "总工资", "金额". */
  wholeAmount: /总(额|金额|工资|薪)|^金额/,
  /** Words for totals to the left of the names, where "数据汇总组" is a department. */
  totalBeforeName: /([合小总共]计|汇总)($|\P{Script=Han}|人数|人民币|金额|工资)/u,
  /** Words for totals that somebody has signed in the column of names. Unlike these, "共计26天" is about a person. */
  totalAfterName: /^([合小总共]计|总额):?$/,
  /** Texts above a table that are no headings: "单位：元", "2026年11月", "11月工资表". */
  captions: /^[^(]*:|^[\d年月日份/.-]+$|\d+月.*(工资|薪|实发)/,
}

export const matches = (cell: FilledCell | undefined, ...sought: RegExp[]) =>
  !!cell && sought.some((pattern) => pattern.test(bare(cell.text)))
export const isPayTitle = (cell: FilledCell | undefined) =>
  matches(cell, patterns.net, patterns.netIfLast, patterns.netOrCustomers)
