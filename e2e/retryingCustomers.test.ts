import { bringsBack } from './retrying'

bringsBack('customers')
