import { bare } from './names'
import type { FilledCell, Row } from './sheetCells'

/**
 * The words by which pay sheets are read. Texts are matched without their blanks, and with half-width brackets. `net` and
 * `otherPay` are also matched with the headings above a title.
 *
 * - If the office has to choose the net pay although its title is common, add the title to `net`. If it may also stand above
 *   the gross pay, add it to `netIfLast`.
 * - If nobody is found in a new team, add the title above the names to `otherNames`.
 */
export const patterns = {
  /** The title above the people of a table: "姓名", "*员工姓名（必填）". */
  names: /^\*?(员工|职[员工])?(姓名|名字|名称)(\(\D*\))?[*:]?$/,
  /** Titles above the people, unless they are in another column: "户名", "教师姓名". */
  otherNames: /姓名|^\*?(员工|户名)(?!\p{Script=Han})|^(employee|full|staff)?name/iu,
  /** Titles above people whom the row doesn't pay: "介绍人", "负责人姓名". */
  otherPeople:
    /联系|负责|主管|领导|经理|主任|[组班店]长|介绍|推荐|担保|代领|审核|制表|搭档|徒弟|客户|家长|学[员生]|股东/,

  /** The net pay, unless `otherPay` matches, too. */
  net: [
    // "本月实发工资", "到手合计"
    /(实[发领拿]|实际发放?|净发|到手)(总?(工资|薪|金额)|课?酬|劳务费|[合小]计)/,
    // "实发", "实发总额（元）", but not "实发课时"
    /(实[发领拿]|实际发放?|净发|到手)[总数额款]*(?!\p{Script=Han})/u,
    /实付工资/,
    /^net(pay|salary|wages?)|take-?home/i,
  ],
  /** The net pay if no other amount follows: "应付工资", "实得". But "应发工资" is always the gross pay, unlike "应发合计". */
  netIfLast: [
    // "应付工资", "11月工资"
    /^(工钱|(\d+月份?|本月|总|合计)?工资|应[付领].*)$/,
    // "工资合计", "应发总额"
    /(工资|应发)([合总]计|总额)/,
    /到账|净额|净工资|税后工资|发放金额|实际工资|打款/,
    // "实得", "实发运费", but neither "实得天数" nor "实发课时"
    /实[发领拿付得](?!.*([天件次节量]|时$))/,
  ],
  /** Never the net pay, but a part of it or that of another month: "绩效 · 实发", "上月实发". */
  otherPay: /[上下次]个?[月期]|已[实领到]|累计|未|奖|提成|绩效|考核|补[贴助]|津贴/,
  /** If such an amount follows the net pay, people get both, or this one instead. The office is asked: "实发奖金", "取整". */
  furtherPay: /实[发领]|取整|最终|实际支付/,
  /**
   * Ignored, because the company pays these amounts to others: "公司社保", "用工成本". But "单位代扣社保" and "公司补贴" may change
   * what people get.
   */
  costs:
    /^(?!.*(借|实发|[扣代垫赔奖]|个人|补[贴助偿]|津贴|福利))(?=.*(公司|单位(?!:)|企业|雇主|成本|残保金)).*([社医]保|险|公积金|养老|医疗|失业|工伤|生育|缴|[承负]担|部分|支出|[合总]计|成本|残保金)/,
  /** Ignored behind the net pay, because they only say how it is paid: "打卡金额", "其中：现金". But "现金奖励" isn't. */
  waysToPay:
    /^(其中:?)?(工资卡|现金|转账|微信|支付宝|银行|打卡|对公|对私|个人(?=[卡转发]))(卡|转账|代发|发放|实发|工资|金额|部分|[数额])*(\(|$)/,
  /** Ignored behind the net pay, because they are paid at another time: "15日发放", "上月实发". */
  otherTimes: /^(\d+[日号]|第.次)(已?发|发放)|[上下次]个?[月期][实工]|累计/,
  /** Ignored, because such figures are no amounts: "工号", "手机". But "15号借支", "10月份已付" and "手机费" are. */
  noAmounts: /(^|\D)(号|月份)|(电话|手机)(?!.*[费补贴报奖提扣款元])|日期|联系|备注|^(no\b|序$|#)/i,
  /** Titles above numbers. They show that a row has the titles of a table. */
  numbers:
    /^(序号|编号)$|(工资|[薪酬钱价费金额款奖扣税]|提成|[补津]贴|[合小]计|[实应][发付得领]|到手|[^人]数|工时|课时)$/,

  /** Texts in rows that add up others: "生产部小计", "合计金额", unlike "数据汇总组" and "共计26天". */
  total: /([合小总共]计|汇总)(人数|人民币|金额|工资|\d*人?)(\(.*\))?:?$/,
  /** Texts above a table that are no headings: "单位：元", "2026年11月", "11月工资表". */
  captions: /^[^(]*:|^[\d年月日份/.-]+$|\d+月.*(工资|薪|实发)/,
}

export const matches = (cell: FilledCell | undefined, ...sought: RegExp[]) =>
  !!cell && sought.some((pattern) => pattern.test(bare(cell.text)))

/** Whether a row says that it adds up others. */
export const saysTotal = (row: Row) => row.some((cell) => matches(cell, patterns.total))
