import { choose } from '../shell/choose'

/** Opens the phone's own dialling, with the number in it. */
export const call = (number: string) => window.location.assign(`tel:${number}`)

/** The same for somebody who may have two numbers. */
export async function callOneOf({ mobile, tel }: { mobile: string; tel: string }) {
  if (!mobile || !tel) return call(mobile || tel)
  const [toMobile, toTel] = [`拨打手机 ${mobile}`, `拨打座机 ${tel}`]
  const chosen = await choose(toMobile, toTel)
  if (chosen) call(chosen === toMobile ? mobile : tel)
}
