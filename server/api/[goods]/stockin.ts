/*
 * Offers the endpoints for stock-in notes, all built by noteEndpoints('in').
 */
import { noteEndpoints } from '../../domain/goods/noteEndpoints'

const { getListWithItem, getInfo, printNote, create, update, remove } = noteEndpoints('in')
export { getListWithItem, getInfo, printNote, create, update, remove as delete }
