/*
 * Makes the notification for processed returns with the shared `returnNotification` factory.
 */
import { returnNotification } from '../../returns/return-mail.ts'

export default returnNotification('return_processed')
