/*
 * Turns account balances into a balance sheet, an income statement and a tree that breaks down the
 * return on equity. The tables assign first-level account numbers to printed lines, and `section`
 * and `profitFrom` add up balances by them. The balance sheet reads `closing`, where a debit is
 * positive; the income statement reads `profit`, where a cost is negative. The tree combines
 * totals and named lines of the finished balance sheet with profit figures from the same groups
 * that make up the income statement.
 */
import { add, compare, divide, multiply, negate, subtract } from '../../../rules/decimals'
import { sumMoney, type Money } from '../../../rules/money'
import { formatMoney, toFixedDecimals } from '../../../rules/numbers'
import type { accountBalances } from './balances'
import { retainedProfitAccounts } from './chartOfAccounts'

type Balance = Pick<Awaited<ReturnType<typeof accountBalances>>[number], 'acId' | 'type' | 'closing' | 'profit'>

interface Item {
  name: string
  /** First-level accounts whose balances add up to this line of the balance sheet. */
  of: readonly string[]
  /** Leaves out negative balances: a customer's advance payment counts as a debt, not as a negative receivable. */
  isOneSided?: true
  /**
   * Shown, but not added to the total, because another item already includes this amount. The price of fixed assets,
   * for example, is part of their book value.
   */
  isNote?: true
  /** A deduction: its amount is shown without a minus sign. */
  isLess?: true
}

/**
 * `returnOnEquityTree` finds this line in the finished balance sheet by its name, so both must
 * keep using this one object.
 */
const cash = { name: '货币资金', of: ['1001', '1002', '1012'] }
/**
 * Debit and credit balances are netted: 1405 with 1000 and 1407 with -200 give 800. Of the cost
 * accounts, 4301 isn't here because it has its own line in `otherAssets`.
 */
const stock = {
  name: '存货',
  of: ['1401', '1402', '1403', '1404', '1405', '1407', '1408', '1411', '1421', '4001', '4101', '4401', '4403'],
}
/**
 * Each one-sided pair of accounts here appears again in `currentDebts`, so a balance lands on one
 * side or the other. If 2203 has a debit balance of 50, it adds 50 to 应收账款 here and nothing to
 * 预收账款 there.
 */
const receivables: readonly Item[] = [
  { name: '应收票据', of: ['1121'] },
  { name: '应收账款', of: ['1122', '2203'], isOneSided: true },
  { name: '预付账款', of: ['1123', '2202'], isOneSided: true },
  { name: '应收股利', of: ['1131'] },
  { name: '应收利息', of: ['1132'] },
  { name: '其他应收款', of: ['1221', '2241'], isOneSided: true },
]

const currentAssets: readonly Item[] = [
  cash,
  { name: '短期投资', of: ['1101'] },
  ...receivables,
  stock,
  { name: '其他流动资产', of: ['1901'] },
]
/**
 * Fixed assets take three lines but count once. With 1601 at 1000 and 1602 at -300, the notes show
 * 1000 and 300, and only the book value of 700 enters the total.
 */
const otherAssets: readonly Item[] = [
  { name: '长期债券投资', of: ['1501'] },
  { name: '长期股权投资', of: ['1511'] },
  { name: '固定资产原价', of: ['1601'], isNote: true },
  { name: '减：累计折旧', of: ['1602'], isNote: true, isLess: true },
  { name: '固定资产账面价值', of: ['1601', '1602'] },
  { name: '在建工程', of: ['1604'] },
  { name: '工程物资', of: ['1605'] },
  { name: '固定资产清理', of: ['1606'] },
  { name: '生产性生物资产', of: ['1621', '1622'] },
  { name: '无形资产', of: ['1701', '1702'] },
  { name: '开发支出', of: ['4301'] },
  { name: '长期待摊费用', of: ['1801'] },
]
const currentDebts: readonly Item[] = [
  { name: '短期借款', of: ['2001'] },
  { name: '应付票据', of: ['2201'] },
  { name: '应付账款', of: ['1123', '2202'], isOneSided: true },
  { name: '预收账款', of: ['1122', '2203'], isOneSided: true },
  { name: '应付职工薪酬', of: ['2211'] },
  { name: '应交税费', of: ['2221'] },
  { name: '应付利息', of: ['2231'] },
  { name: '应付利润', of: ['2232'] },
  { name: '其他应付款', of: ['1221', '2241'], isOneSided: true },
]
const otherDebts: readonly Item[] = [
  { name: '长期借款', of: ['2501'] },
  { name: '长期应付款', of: ['2701'] },
  { name: '递延收益', of: ['2401'] },
]
/**
 * Leaves out 3103 and 3104, which `balanceSheet` adds as retained profit. Listing them here too
 * would count them twice.
 */
const equity: readonly Item[] = [
  { name: '实收资本', of: ['3001'] },
  { name: '资本公积', of: ['3002'] },
  { name: '盈余公积', of: ['3101'] },
]

/**
 * One printed row. An empty amount marks a heading, which has no figure of its own.
 */
interface Line {
  name: string
  amount: Money | ''
}

/**
 * Computes the lines of one part of the balance sheet and their total. Amounts on the credit side
 * change sign, so that an ordinary debt comes out positive.
 */
function section(balances: readonly Balance[], items: readonly Item[], side: 'debit' | 'credit') {
  const amountOf = ({ of, isOneSided, isLess }: Item) => {
    // `isLess` reverses the sign that `side` would give: on the debit side, a closing balance of
    // -300 for 1602 becomes 300. The sign must be settled before the one-sided filter below, which
    // keeps positive amounts.
    const amounts = balances
      .filter(({ acId }) => of.includes(acId))
      .map(({ closing }) => ((side === 'credit') !== Boolean(isLess) ? negate(closing) : closing))
    // The filter looks at each first-level account, not at the net of the pair: 1122 with 500 and
    // 2203 with -200 give a receivable of 500, not 300. Without a matching balance, the line is
    // the sum of an empty list.
    return sumMoney(isOneSided ? amounts.filter((amount) => compare(amount, '0') > 0) : amounts)
  }
  const lines = items.map((item) => ({ name: item.name, amount: amountOf(item), isNote: item.isNote }))
  return { lines, total: sumMoney(lines.filter(({ isNote }) => !isNote).map(({ amount }) => amount)) }
}

/**
 * Returns both sides of the balance sheet. `balances` must be those of the first-level accounts, which include all
 * accounts below them.
 */
export function balanceSheet(balances: readonly Balance[]) {
  // Both sides come to the same total only if each first-level account is counted once across
  // these sections and retained profit. When adding an account to the chart, also add it to an
  // item, unless its type is 损益.
  const current = section(balances, currentAssets, 'debit')
  const fixed = section(balances, otherAssets, 'debit')
  const soon = section(balances, currentDebts, 'credit')
  const later = section(balances, otherDebts, 'credit')
  const own = section(balances, equity, 'credit')
  // Retained profit: what has been carried forward, and income and expenses that haven't been yet.
  const earned = balances.filter(({ acId, type }) => type === '损益' || retainedProfitAccounts.includes(acId))
  // Carrying profit forward moves amounts between accounts within this sum, so it doesn't change
  // the result. Here sub-accounts would be counted twice, because income and expenses are selected
  // by type rather than by exact number.
  const retained = sumMoney(earned.map(({ closing }) => negate(closing)))
  const assets = sumMoney([current.total, fixed.total])
  const debts = sumMoney([soon.total, later.total])
  const owned = sumMoney([own.total, retained])
  const left: Line[] = [
    { name: '流动资产:', amount: '' },
    ...current.lines,
    { name: '流动资产合计', amount: current.total },
    { name: '非流动资产:', amount: '' },
    ...fixed.lines,
    { name: '非流动资产合计', amount: fixed.total },
    { name: '资产总计', amount: assets },
  ]
  const right: Line[] = [
    { name: '流动负债:', amount: '' },
    ...soon.lines,
    { name: '流动负债合计', amount: soon.total },
    { name: '非流动负债:', amount: '' },
    ...later.lines,
    { name: '非流动负债合计', amount: later.total },
    { name: '负债合计', amount: debts },
    { name: '所有者权益:', amount: '' },
    ...own.lines,
    { name: '未分配利润', amount: retained },
    { name: '所有者权益合计', amount: owned },
    { name: '负债和所有者权益合计', amount: sumMoney([debts, owned]) },
  ]
  return { left, right, assets, debts, owned, current: current.total, fixed: fixed.total }
}

const income = (name: string, ...of: string[]) => ({ name, of, isCost: false })
const cost = (name: string, ...of: string[]) => ({ name, of, isCost: true })
/**
 * The missing `of` tells `profitStatement` to print the running total instead of adding accounts.
 */
const subtotal = (name: string) => ({ name, of: undefined })

const revenue = income('一、营业收入', '5001', '5051')
const costOfSales = [cost('减：营业成本', '5401', '5402'), cost('税金及附加', '5403')]
const runningCosts = [cost('销售费用', '5601'), cost('管理费用', '5602'), cost('财务费用', '5603')]
const investment = income('加：投资收益', '5111')
const unusual = [income('加：营业外收入', '5301'), cost('减：营业外支出', '5711')]
const incomeTax = cost('减：所得税费用', '5801')

/**
 * The order matters: each subtotal covers all the lines above it, so moving a line across a
 * subtotal changes that subtotal.
 */
const profitLines = [
  revenue,
  ...costOfSales,
  ...runningCosts,
  investment,
  subtotal('二、营业利润'),
  ...unusual,
  subtotal('三、利润总额'),
  incomeTax,
  subtotal('四、净利润'),
]

/**
 * Compares whole account numbers, so balances of sub-accounts are ignored. Costs count as
 * negative, and groups can therefore simply be added up.
 */
const profitFrom = (balances: readonly Balance[], items: readonly { of: readonly string[] }[]) =>
  sumMoney(balances.filter(({ acId }) => items.some(({ of }) => of.includes(acId))).map(({ profit }) => profit))

/** The income statement. Costs are shown without a minus. */
export function profitStatement(balances: readonly Balance[]) {
  // Profit so far, with costs as negative amounts. Revenue of 1000 and a `profit` of -600 for cost
  // of sales leave 400, although the statement shows the cost as 600.
  let soFar: Money = '0.00'
  return profitLines.map(({ name, of, ...rest }) => {
    if (!of) return { name, amt2: soFar, flag: 'title' }
    const profit = profitFrom(balances, [{ of }])
    soFar = sumMoney([soFar, profit])
    const isCost = 'isCost' in rest && rest.isCost
    return { name, amt2: isCost ? sumMoney([negate(profit)]) : profit, flag: name === revenue.name ? 'title' : '' }
  })
}

/**
 * Values are text formatted for display; calculations use the amounts from before formatting.
 */
export interface TreeNode {
  name: string
  value: string
  children?: TreeNode[]
}

/**
 * Gives undefined for a zero divisor, which `percent` and `times` show as a dash. A ratio of zero
 * is a non-empty string, so it still appears as a number.
 */
const quotient = (left: string, right: string) => (compare(right, '0') ? divide(left, right, 10) : undefined)
const percent = (ratio?: string) => (ratio ? `${toFixedDecimals(multiply(ratio, '100'), 2)}%` : '—')
const times = (ratio?: string) => (ratio ? toFixedDecimals(ratio, 2) : '—')
const node = (name: string, value: string, children?: TreeNode[]): TreeNode => ({ name, value, children })
const amount = (name: string, value: string, children?: TreeNode[]) => node(name, formatMoney(value), children)

/** Breaks down the return on equity: each node's value is computed from those below it. */
export function returnOnEquityTree(balances: readonly Balance[]): TreeNode {
  const { left, assets, debts, owned, current, fixed } = balanceSheet(balances)
  // Headings have an empty amount, which counts as zero here.
  const lineOf = (names: readonly string[]) =>
    sumMoney(left.filter(({ name }) => names.includes(name)).map(({ amount }) => amount || '0'))
  const cashHeld = lineOf([cash.name])
  const receivable = lineOf(receivables.map(({ name }) => name))
  const inStock = lineOf([stock.name])

  const sales = profitFrom(balances, [revenue])
  const direct = profitFrom(balances, costOfSales)
  const running = profitFrom(balances, runningCosts)
  const other = profitFrom(balances, [investment, ...unusual])
  const tax = profitFrom(balances, [incomeTax])
  // These groups cover all accounts in `profitLines`, so the sum equals the last subtotal of the
  // income statement.
  const profit = sumMoney([sales, direct, running, other, tax])

  // Costs are negated for display. The net profit is thus the first child, minus the second and
  // third, plus the fourth, minus the fifth.
  const netProfit = amount('净利润', profit, [
    amount('营业收入', sales),
    amount('营业成本及税金', negate(direct)),
    amount('期间费用', negate(running)),
    amount('投资及营业外损益', other),
    amount('所得税费用', negate(tax)),
  ])
  // The last child is what remains of current assets, so the four always add up. It includes
  // short-term investments, unlike the balance sheet line of the same name.
  const allAssets = amount('资产总额', assets, [
    amount('非流动资产', fixed),
    amount('流动资产', current, [
      amount('货币资金', cashHeld),
      amount('应收及预付款', receivable),
      amount('存货', inStock),
      amount('其他流动资产', subtract(current, add(add(cashHeld, receivable), inStock))),
    ]),
  ])
  // Return on equity is return on assets times the equity multiplier, and return on assets is
  // margin times turnover. With profit 50, sales 500, assets 400 and equity 250: 10% × 1.25 =
  // 12.5%, and 12.5% × 1.6 = 20%. Each ratio is divided from the amounts themselves, so rounding
  // in one node doesn't carry over to another.
  return node('净资产收益率', percent(quotient(profit, owned)), [
    node('总资产收益率', percent(quotient(profit, assets)), [
      node('销售净利率', percent(quotient(profit, sales)), [
        amount('营业收入', sales),
        amount('成本费用', subtract(sales, profit)),
        netProfit,
      ]),
      node('总资产周转率', times(quotient(sales, assets)), [amount('营业收入', sales), allAssets]),
    ]),
    node('权益乘数', times(quotient(assets, owned)), [
      node('常数', '1'),
      node('资产负债率', percent(quotient(debts, assets)), [amount('负债总额', debts), amount('资产总额', assets)]),
    ]),
  ])
}
