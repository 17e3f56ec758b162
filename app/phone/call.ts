import { choose } from '../shell/choose'

/** Opens the phone's dialler with this number. */
export const call = (number: string) => window.location.assign(`tel:${number}`)

/** Calls somebody. If they have two numbers, asks which one to call. */
export async function callPerson({ mobile, tel }: { mobile: string; tel: string }) {
  if (!mobile || !tel) return call(mobile || tel)
  const [toMobile, toTel] = [`拨打手机 ${mobile}`, `拨打座机 ${tel}`]
  const chosen = await choose(toMobile, toTel)
  if (chosen) call(chosen === toMobile ? mobile : tel)
}
