import { BleClient } from '@capacitor-community/bluetooth-le'
import { PrintUnavailableError, type ReceiptTransport, toBytes } from '@/devices/receipt-printer'

const PRINTER_SERVICE = '000018f0-0000-1000-8000-00805f9b34fb'
const PRINTER_INPUT = '00002af1-0000-1000-8000-00805f9b34fb'
/** What fits into one write on every phone. */
const CHUNK = 20

/** Printers paired with this phone over Bluetooth. */
export const mobileTransport: ReceiptTransport = {
  isAvailable: () => true,

  async listPrinters() {
    try {
      await BleClient.initialize()
      const devices = await BleClient.getBondedDevices()
      return devices.map(({ deviceId, name }) => ({
        id: deviceId,
        name: name?.trim() || 'Bluetooth printer',
      }))
    } catch {
      throw new PrintUnavailableError(
        'Bluetooth is off or unavailable. Turn it on and pair your printer in your device settings.',
      )
    }
  },

  async print(printer, data) {
    const bytes = toBytes(data)
    try {
      await BleClient.initialize()
      await BleClient.connect(printer.id)
    } catch {
      throw new PrintUnavailableError(`Could not connect to ${printer.name}. Check it is on and in range.`)
    }
    try {
      for (let start = 0; start < bytes.length; start += CHUNK) {
        const part = bytes.slice(start, start + CHUNK)
        await BleClient.write(printer.id, PRINTER_SERVICE, PRINTER_INPUT, new DataView(part.buffer))
      }
    } catch {
      throw new PrintUnavailableError(
        'The connection dropped while printing. Part of the receipt may have printed — check the printer before retrying.',
      )
    } finally {
      await BleClient.disconnect(printer.id).catch(() => undefined)
    }
  },
}
