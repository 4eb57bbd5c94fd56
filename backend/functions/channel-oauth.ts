import { connectSalesChannel } from '../server/channels/connect.ts'

export default connectSalesChannel
